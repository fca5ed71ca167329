#pragma once

#include <stdlib.h>

#include <stdexcept>
#include <string>

#include "Base/Files/Files.h"
#include "System/Net/Identity.h"
#include "System/Processes/Child.h"

/// A certificate for "localhost" and 127.0.0.1 that only a test trusts, with its key, in a folder of its own.
class TestIdentity {
 public:
  TestIdentity();
  ~TestIdentity() { std::filesystem::remove_all(folder_); }

  Base::Path certificate() const { return folder_ / "certificate.pem"; }
  Base::Path key() const { return folder_ / "key.pem"; }
  System::Identity identity() const;

 private:
  static Base::Path newFolder();

  const Base::Path folder_ = newFolder();
};
