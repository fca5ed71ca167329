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
  TestIdentity() {
    System::Finished made =
        System::run("openssl", {"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes",
                                "-days", "2", "-subj", "/CN=localhost", "-addext",
                                "subjectAltName=DNS:localhost,IP:127.0.0.1", "-keyout", key(), "-out", certificate()});
    if (!made.exit.good()) throw std::runtime_error(made.errors);
  }
  ~TestIdentity() { std::filesystem::remove_all(folder_); }

  Base::Path certificate() const { return folder_ / "certificate.pem"; }
  Base::Path key() const { return folder_ / "key.pem"; }
  System::Identity identity() const {
    return System::Identity::fromPEM(Base::readFile(certificate()).value(), Base::readFile(key()).value());
  }

 private:
  static Base::Path newFolder() {
    std::string name = (std::filesystem::temp_directory_path() / "identity.XXXXXX").string();
    if (!mkdtemp(name.data())) throw std::runtime_error("no folder for a test identity");
    return name;
  }

  const Base::Path folder_ = newFolder();
};
