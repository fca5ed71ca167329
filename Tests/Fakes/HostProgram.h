#pragma once

#include <fcntl.h>
#include <gtest/gtest.h>

#include "Base/Files/Files.h"
#include "Base/Text/Text.h"
#include "Fakes/Eventually.h"
#include "Fakes/Phone.h"
#include "System/Crypto/Certificates.h"
#include "System/Net/Identity.h"
#include "System/Processes/Child.h"

/// The host's program itself, with a port for devices. It is killed at the end. Its identity can be there before it.
class HostProgram {
 public:
  explicit HostProgram(bool menuBar = false, const std::vector<std::string>& more = {});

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
  std::string logged(const std::string& words) const;

  /// For devices.
  uint16_t port() const { return static_cast<uint16_t>(Base::wholeNumber(logged("devices on port ")).value_or(0)); }

  /// Begins a link of a phone that is paired.
  void meet(Phone& phone, const std::string& name = "Phone") const;

 private:
  const Base::Path program_ =
      std::filesystem::canonical("/proc/self/exe").parent_path().parent_path() / "bin/plim-host";
  const Base::Path identity_ = identityFile(), log_ = Base::homeFolder() / "host.log";
  std::vector<std::string> arguments_ = {"--identity", identity_, "--port", "0", "--mcp-port", "0", "--path-layer"};
  std::optional<System::Child> child_;
};
