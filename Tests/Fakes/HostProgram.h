#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>

#include "Base/Text/Text.h"
#include "Fakes/Eventually.h"
#include "Fakes/Phone.h"
#include "PlimHost/Devices/PairingStore.h"
#include "System/Processes/Child.h"

/// The host's program itself, with a port for devices. It is killed at the end. Its identity can be there before it.
class HostProgram {
 public:
  explicit HostProgram(bool menuBar = false, const std::vector<std::string>& more = {}) {
    if (!menuBar) arguments_.push_back("--no-menu-bar");
    arguments_.insert(arguments_.begin(), more.begin(), more.end());  // the first of two counts
    if (!std::filesystem::exists(identity_)) Base::writeFile(identity_, newIdentity());
    const Base::Descriptor output(open(log_.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600));
    child_.emplace(System::Launch{
        .program = program_, .arguments = arguments_, .descriptors = {{1, output.get()}, {2, output.get()}}});
  }

  static Base::Path identityFile() { return Base::homeFolder() / "identity.p12"; }
  static std::string newIdentity() { return System::newIdentity("test", 1, "zell"); }

  /// The same start once more.
  System::Finished startAgain() const { return run(arguments_); }
  System::Finished run(const std::vector<std::string>& arguments) const { return System::run(program_, arguments); }
  pid_t pid() const { return child_->pid(); }
  /// Missing when it does not end.
  std::optional<System::Exit> ended(int signal) {
    child_->signal(signal);
    return child_->wait(System::Limit::in(60));
  }

  std::string log() const { return Base::readFile(log_).value_or(""); }
  /// What the log says behind some words; waits for it.
  std::string logged(const std::string& words) const {
    std::string found;
    EXPECT_TRUE(eventually([&] {
      const std::string text = log();
      const size_t at = text.find(words), end = text.find('\n', at);
      if (at == text.npos || end == text.npos) return false;
      found = text.substr(at + words.size(), end - at - words.size());
      return true;
    })) << log();
    return found;
  }

  /// For devices.
  uint16_t port() const { return static_cast<uint16_t>(Base::wholeNumber(logged("devices on port ")).value_or(0)); }

  /// Begins a link of a phone that is paired.
  void meet(Phone& phone, const std::string& name = "Phone") const {
    plim_host::PairingStore::change([&](auto& devices) {
      if (std::ranges::find(devices, phone.key(), &PlimCore::DeviceRoster::Device::key) == devices.end()) {
        devices.push_back({phone.key(), name, Base::Date::now(), std::nullopt});
      }
    });
    // The host reads the list of devices again when it has changed.
    for (int tries = 0; tries < 50; tries++) {
      phone.connect("127.0.0.1", port(), logged("host key "), {.device = name});
      if (phone.next(PlimProtocol::MessageKind::hostSettings, 1)) return;
    }
    ADD_FAILURE() << "the host does not know " << name << "\n" << log();
  }

 private:
  const Base::Path program_ =
      std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "bin/plim-host";
  const Base::Path identity_ = identityFile(), log_ = Base::homeFolder() / "host.log";
  std::vector<std::string> arguments_ = {"--identity", identity_, "--port", "0", "--mcp-port", "0", "--path-layer"};
  std::optional<System::Child> child_;
};
