// An export of a real NFS server, with another client as the judge.
#include <set>

#include "fs/media/file_sys_handler.h"
#include "tests/support/host.h"
#include "tests/support/net/net_test.h"

namespace mv {

// The port mapper insists on its own user and run folder.
constexpr char SERVERS[] = R"(
    mount -t tmpfs none /run
    printf 'root:x:0:0::/:\n_rpc:x:0:0::/:\n' >passwd && mount --bind passwd /etc/passwd
    fakeroot "$servers/sbin/rpcbind" -f &
    cat >nfs.conf <<CONFIG
NFS_CORE_PARAM { Protocols = 3; Enable_NLM = false; Enable_RQUOTA = false;
                 Plugins_Dir = "$servers/usr/lib/x86_64-linux-gnu/ganesha"; }
NFSv4 { Graceless = true; RecoveryRoot = "$PWD"; }
MEM { Inode_Size = 1114112; }
EXPORT { Export_Id = 1; Path = /pictures; Access_Type = RW; Squash = None; Protocols = 3; FSAL { Name = MEM; } }
CONFIG
    until rpcinfo -p 127.0.0.1; do sleep 0.05; done
    LD_LIBRARY_PATH="$servers/usr/lib/ganesha" ganesha.nfsd -F -f nfs.conf -p pid -L STDOUT)";

TEST_F(LinuxNetTest, UsesAnExportOfARealServer) {
    // Puts the folder of the server programs into the shell variable that the script reads.
    linux_host.start("servers='" + build_path("servers") + "'" + SERVERS);
    run_network([&] {
        const std::string url = "nfs://10.0.2.2/pictures";
        int unreachable;
        // The server needs time to come up, so the other client retries until it can list the
        // export. Its exit status decides whether the test goes on or shows the server's log.
        linux_host.run("timeout 30 sh -c 'until nfs-ls " + url + "; do sleep 0.1; done'", &unreachable);
        ASSERT_FALSE(unreachable) << linux_host.run("cat log");
        FileSysHandler::init(0, 0);
        const int slot = FileSysHandler::attach_media("nfs");
        FileSysHandler::mount_nfs(slot, "server", "//10.0.2.2/pictures", 0, 0);

        static fs_handle h;
        const Bytes content = pattern(30'000);
        ASSERT_EQ(h.mkdir("/server/walls"), 0);
        // The doubled slash must name the same file as the single one used below to open it.
        ASSERT_EQ(h.create("/server/walls//demo"), 0);
        EXPECT_EQ(h.write(content.data(), 1, 30'000), 30'000u);
        h.close();
        // The other client reads the file from the server, which shows that the data really left
        // the card.
        EXPECT_TRUE(linux_host.run("nfs-cat " + url + "/walls/demo") == content);
        Bytes back(40'000, 0);
        ASSERT_EQ(h.open("/server/walls/demo"), 0);
        // More is asked for than the file holds. Shrinking to the count returned makes the
        // comparison check the length too.
        back.resize(h.read(back.data(), 1, 40'000));
        EXPECT_TRUE(back == content);
        h.close();

        for (int i = 0; i <= 100; ++i)
            ASSERT_EQ(h.create(("/server/" + std::to_string(i)).c_str()) | h.close(), 0);
        EXPECT_EQ(FileSysHandler::remove("/server/100"), 0);
        EXPECT_EQ(FileSysHandler::remove("/server/100"), -1);
        // A multiset keeps an entry that is delivered twice, where a set would hide it. Its byte
        // order is also that of sort with LC_ALL=C below.
        std::multiset<std::string> names;
        ASSERT_EQ(h.opendir("/server/"), 0);
        // Names with a leading dot are left out here and by grep below, so both lists cover the
        // same entries.
        for (fs_dirent entry; h.readdir(&entry) == 0;)
            if (entry.name[0] != '.') names.insert(entry.name);
        // The files 0 to 99 and the folder "walls"; the file 100 is gone.
        EXPECT_EQ(names.size(), 101u);
        std::string listed;
        for (const std::string& name : names) listed += name + "\n";
        EXPECT_EQ(listed,
                  linux_host.run("nfs-ls " + url + " | awk '{print $NF}' | grep -v '^\\.' | LC_ALL=C sort"));
        FileSysHandler::media_removed(slot);
    });
}

}  // namespace mv
