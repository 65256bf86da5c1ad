// Linux at the wire's far end: namespaces of the test's own, whose one interface, "host", has HOST_ADDRESS.
// Whatever is started in them ends with this object. Card time keeps to the host's clock.
#pragma once
#include "tests/support/net/wire.h"

namespace mv {

class LinuxHost : public FarEnd {
  public:
    LinuxHost();
    ~LinuxHost() override;
    const std::string& refusal() const { return _refusal; }  // why there are none; empty: all is well
    const std::string& folder() const { return _folder; }    // a temporary one, where the commands run

    // A shell command as root there, like `host`. In a test's body: the card goes on meanwhile.
    std::string run(const std::string& command, int* exit_code = nullptr);
    // A server, whose output goes to the file "log". Those that the build has unpacked are on the path.
    void start(const std::string& command);
    int open_socket(int domain, int type, int protocol = 0);  // there; the caller closes it

  private:
    bool make_namespaces();
    void open_interface();
    std::string inside(const std::string& script) const;
    void take(const Frame& frame) override;
    u64 poll_ticks() const override { return 100 * board::TICKS_PER_US; }
    void poll(std::chrono::microseconds patience) override;

    std::string _refusal, _folder;
    int _keeper = 0;     // the process that has made the namespaces
    int _lifeline = -1;  // they end when this is closed, by a crash too
    int _packets = -1;
};

}  // namespace mv
