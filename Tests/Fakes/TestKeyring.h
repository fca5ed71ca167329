#pragma once

#include <gtest/gtest.h>
#include <unistd.h>

#include <string>
#include <vector>

#include "Fakes/Eventually.h"
#include "System/Processes/Child.h"

/// The keyring service of a test desktop, opened with the password "test"; it ends with this object.
class TestKeyring {
 public:
  TestKeyring();

  /// As other programs find items: with the tool of the desktop.
  static bool run(const std::string& program, std::vector<std::string> arguments);

 private:
  std::optional<System::Child> service_;
};
