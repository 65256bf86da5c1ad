/*
 * Runs a real Linux network stack in namespaces of its own and joins it to the wire through a
 * packet socket on one end of a veth pair. A shell started by the constructor builds the
 * namespaces and then waits on a socket pair, so closing that pair takes them down. Sockets and
 * commands enter them later through the process id of that shell. Frames from the card are written
 * to the packet socket, and poll() reads what Linux sends back. If the set-up fails, the reason
 * stays in _refusal and no interface is opened.
 */
#include "tests/support/net/linux_host.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <gtest/gtest.h>
#include <linux/ethtool.h>
#include <linux/if_ether.h>
#include <linux/if_packet.h>
#include <linux/sockios.h>
#include <net/if.h>
#include <poll.h>
#include <spawn.h>
#include <sys/ioctl.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <thread>

#include "tests/support/host.h"
#include "zyk/clock.h"

namespace mv {

// A pair of interfaces; the end "card" is the wire's. The last command lasts as long as its input.
constexpr char SET_UP[] = R"(PATH=$PATH:/usr/sbin:/sbin
exec unshare -rnmpf --kill-child sh -ec '
    ip link add host type veth peer name card
    ip address add 10.0.2.2/24 broadcast + dev host
    ip link set card arp off up
    ip link set host up
    ip link set lo up
    echo ready
    exec cat' 2>&1)";

LinuxHost::LinuxHost() : _folder(new_folder()) {
    paced = true;
    if (make_namespaces()) open_interface();
}

LinuxHost::~LinuxHost() {
    close(_packets);
    // Closing the lifeline gives `cat` the end of its input, which ends the namespaces. It has to
    // come before waitpid(), which would otherwise wait for good, and the folder goes last, when
    // its users are gone.
    close(_lifeline);
    if (_keeper) waitpid(_keeper, nullptr, 0);
    std::filesystem::remove_all(_folder);
}

bool LinuxHost::make_namespaces() {
    int ends[2];
    socketpair(AF_UNIX, SOCK_STREAM | SOCK_CLOEXEC, 0, ends);
    posix_spawn_file_actions_t actions;
    posix_spawn_file_actions_init(&actions);
    for (const int stream : {0, 1, 2}) posix_spawn_file_actions_adddup2(&actions, ends[1], stream);
    const char* const arguments[] = {"sh", "-c", SET_UP, nullptr};
    posix_spawnp(&_keeper, "sh", &actions, nullptr, const_cast<char**>(arguments), environ);
    posix_spawn_file_actions_destroy(&actions);
    // With the parent's copy closed, a shell that dies early gives read() an end of file instead
    // of a hang.
    close(ends[1]);
    _lifeline = ends[0];

    std::string said;
    // Stops at "ready" or at the end of the output. Errors come over the same socket, so `said`
    // can explain a refusal.
    for (char c; !said.ends_with("ready\n") && read(_lifeline, &c, 1) == 1;) said += c;
    if (!said.ends_with("ready\n")) _refusal = "This machine gives the test no namespaces: " + said;
    return _refusal.empty();
}

// A process that has joined them can't come back, so a child does, which shares the open files.
int LinuxHost::open_socket(int domain, int type, int protocol) {
    const std::string spaces = "/proc/" + std::to_string(_keeper) + "/ns/";
    const int user = open((spaces + "user").c_str(), O_RDONLY | O_CLOEXEC);
    const int net = open((spaces + "net").c_str(), O_RDONLY | O_CLOEXEC);
    // CLONE_FILES makes parent and child share one descriptor table, so a socket that the child
    // makes is still open in the parent after the child has gone.
    const pid_t child = pid_t(syscall(SYS_clone, CLONE_FILES | SIGCHLD, 0, 0, 0, 0));
    if (child == 0) {
        // The user namespace comes first, because joining it gives the rights needed to join the
        // network namespace that it owns.
        const bool joined = setns(user, CLONE_NEWUSER) == 0 && setns(net, CLONE_NEWNET) == 0;
        const int made = joined ? ::socket(domain, type | SOCK_CLOEXEC, protocol) : -1;
        // dup3() puts the socket in place of `net`, a number that the parent already knows, and
        // the spare number is closed because the table is shared. The bare exit call runs none of
        // the test process's exit handlers. Status 0 means that every step worked.
        syscall(SYS_exit, made < 0 || dup3(made, net, O_CLOEXEC) < 0 || close(made));
    }
    int status = -1;
    waitpid(child, &status, 0);
    close(user);
    if (status == 0) return net;
    ADD_FAILURE() << "No socket in the namespaces.";
    close(net);
    return -1;
}

void LinuxHost::open_interface() {
    _packets = open_socket(AF_PACKET, SOCK_RAW);
    ifreq card = {{"card"}, {}}, host = {{"host"}, {}};
    ethtool_value off = {ETHTOOL_STXCSUM, 0};  // or Linux leaves its checksums to hardware that isn't there
    host.ifr_data = reinterpret_cast<char*>(&off);
    EXPECT_EQ(ioctl(_packets, SIOCETHTOOL, &host), 0);
    EXPECT_EQ(ioctl(_packets, SIOCGIFINDEX, &card), 0);
    // Bound to "card", the peer of "host", the socket receives what Linux sends out through
    // "host", whatever the protocol.
    const sockaddr_ll address = {AF_PACKET, htons(ETH_P_ALL), card.ifr_ifindex, 0, 0, 0, {}};
    EXPECT_EQ(::bind(_packets, reinterpret_cast<const sockaddr*>(&address), sizeof address), 0);
}

// ---- Commands

std::string LinuxHost::inside(const std::string& script) const {
    // The quoted END keeps the outer shell from expanding anything in the script. The braces with
    // /dev/null keep a command that reads its input from swallowing the rest of the script.
    const std::string keeper = std::to_string(_keeper), servers = build_path("servers/usr/");
    return "PATH='" + servers + "sbin:" + servers + "bin':$PATH nsenter -t " + keeper +
           " -U -n -m --preserve-credentials --pid=/proc/" + keeper + "/ns/pid_for_children sh <<'END'\n" +
           "cd '" + _folder + "'\n{\n" + script + "\n} </dev/null\nEND";
}

std::string LinuxHost::run(const std::string& command, int* exit_code) {
    std::string output;
    std::atomic<bool> done = false;
    // The command runs in a second thread while this one sleeps in card time, so a command that
    // talks to the card gets its answers. `output` is read only after join().
    std::thread shell([&] {
        output = host(inside(command), "", exit_code);
        done = true;
    });
    while (!done) sleep_ms(1);
    shell.join();
    return output;
}

void LinuxHost::start(const std::string& command) { host(inside("(\n" + command + "\n) >>log 2>&1 &")); }

// ---- Frames

void LinuxHost::take(const Frame& frame) { (void)!write(_packets, frame.data(), frame.size()); }

void LinuxHost::poll(std::chrono::microseconds patience) {
    pollfd packets = {_packets, POLLIN, 0};
    // Splits microseconds into seconds and nanoseconds: 2,500,000 becomes 2 s and 500,000,000 ns.
    // A patience of zero only looks and returns at once.
    const timespec limit = {patience.count() / 1'000'000, patience.count() % 1'000'000 * 1000};
    if (ppoll(&packets, 1, &limit, nullptr) <= 0) return;
    char bytes[2048];
    // Empties the queue, since one wake-up may stand for several frames. MSG_DONTWAIT ends the
    // loop when nothing is left.
    for (ssize_t n; (n = ::recv(_packets, bytes, sizeof bytes, MSG_DONTWAIT)) > 0;)
        send(Frame(bytes, size_t(n)));
}

}  // namespace mv
