#include "Fakes/TestIdentity.h"

TestIdentity::TestIdentity() {
  System::Finished made =
      System::run("openssl", {"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes", "-days",
                              "2", "-subj", "/CN=localhost", "-addext", "subjectAltName=DNS:localhost,IP:127.0.0.1",
                              "-keyout", key(), "-out", certificate()});
  if (!made.exit.good()) throw std::runtime_error(made.errors);
}

System::Identity TestIdentity::identity() const {
  return System::Identity::fromPEM(Base::readFile(certificate()).value(), Base::readFile(key()).value());
}

Base::Path TestIdentity::newFolder() {
  std::string name = (std::filesystem::temp_directory_path() / "identity.XXXXXX").string();
  if (!mkdtemp(name.data())) throw std::runtime_error("no folder for a test identity");
  return name;
}
