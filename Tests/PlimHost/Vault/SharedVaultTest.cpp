#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <future>

#include "Base/Files/Files.h"
#include "Fakes/VaultService.h"
#include "Fakes/WebServer.h"
#include "PlimCore/Files/PlimFolder.h"
#include "System/Processes/Child.h"

namespace plim_host {
namespace {

using testing::HasSubstr;

/// A machine with a home folder of its own; each step is a process of its own, so that nothing is left in memory.
class Machine {
 public:
  Machine(std::string name, const std::string& service) : name_(std::move(name)) {
    environment_["HOME"] = home_;
    const std::string folder = PlimCore::PlimFolder::path().lexically_relative(System::ownEnvironment()["HOME"]);
    std::filesystem::create_directories(home_ / folder);
    Base::writeFile(home_ / folder / "services.json", Base::JSON{{"service", service}}.encoded());
  }

  System::Finished run(const std::string& command, const std::string& argument = "") const {
    const Base::Path program = std::filesystem::canonical("/proc/self/exe").replace_filename("vault-member");
    return System::run(program, {name_, command, argument}, {.environment = environment_});
  }
  /// What it said; a failure fails the test.
  std::string done(const std::string& command, const std::string& argument = "") const {
    const System::Finished finished = run(command, argument);
    EXPECT_TRUE(finished.exit.good()) << name_ << " " << command << ": " << finished.errors;
    return finished.output;
  }
  const Base::Path& home() const { return home_; }

 private:
  const std::string name_;
  const Base::Path home_ = Base::Path(System::ownEnvironment()["HOME"]) / ("home of " + name_);
  System::Environment environment_ = System::ownEnvironment();
};

struct SharedVaultTest : testing::Test {
  static void join(const Machine& member, const Machine& joining) {
    const std::string words = joining.done("ask");
    EXPECT_EQ(joining.done("joined", words), "not yet\n");
    member.done("add", words);
    EXPECT_NE(joining.done("joined", words), "not yet\n");
  }

  VaultService service;
  WebServer server{[this](const WebServer::Request& request) { return service.answer(request); }};
  const Machine a{"a", server.address()}, b{"b", server.address()};
};

TEST_F(SharedVaultTest, TwoMachinesShareAVault) {
  a.done("keep", "one=first secret");
  const std::string code = a.done("code");
  a.done("written");
  join(a, b);
  EXPECT_EQ(b.done("values"), "one=first secret\n");

  // Both change it at once.
  const auto keepThree = [](const Machine& machine, const std::string& name) {
    for (const char* each : {"1", "2", "3"}) machine.done("keep", name + each + "=" + each);
  };
  std::future<void> other = std::async(std::launch::async, [&] { keepThree(b, "b"); });
  keepThree(a, "a");
  other.get();
  const std::string all = "a1=1\na2=2\na3=3\nb1=1\nb2=2\nb3=3\none=first secret\n";
  EXPECT_EQ(a.done("values"), all);
  EXPECT_EQ(b.done("values"), all);

  a.done("remove", "b");
  EXPECT_THAT(b.run("values").errors, HasSubstr("This computer was taken out of the vault"));
  b.done("leave");
  join(a, b);
  a.done("leave");
  EXPECT_EQ(a.done("values"), "");
  EXPECT_EQ(b.done("seats"), "복구 코드\nb\n");

  a.done("recover", code);
  EXPECT_EQ(a.done("values"), all);
  EXPECT_FALSE(b.run("values").exit.good());

  // No value lies in the clear on either machine.
  for (const Machine* machine : {&a, &b}) {
    for (const auto& file : std::filesystem::recursive_directory_iterator(machine->home())) {
      const std::string bytes = file.is_regular_file() ? Base::readFile(file).value_or("") : "";
      EXPECT_EQ(bytes.find("first secret"), std::string::npos) << file;
    }
  }
}

}  // namespace
}  // namespace plim_host
