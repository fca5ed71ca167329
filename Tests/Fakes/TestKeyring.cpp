#include "Fakes/TestKeyring.h"

TestKeyring::TestKeyring() {
  System::Pipe password = System::Pipe::make();
  EXPECT_EQ(write(password.writing.get(), "test", 4), 4);
  service_.emplace(System::Launch{.program = "gnome-keyring-daemon",
                                  .arguments = {"--unlock", "--foreground", "--components=secrets"},
                                  .environment = {},
                                  .folder = {},
                                  .descriptors = {{0, password.reading.get()}}});
  password.writing.close();
  const std::string bus = "org.freedesktop.DBus", service = "org.freedesktop.secrets";
  EXPECT_TRUE(eventually([&] {
    return run("gdbus", {"call", "--session", "--dest", bus, "--object-path", "/org/freedesktop/DBus", "--method",
                         bus + ".GetNameOwner", service});
  }));
}

bool TestKeyring::run(const std::string& program, std::vector<std::string> arguments) {
  return System::Child({.program = program, .arguments = std::move(arguments)}).wait().value_or(System::Exit{1}).good();
}
