#include "PlimHost/Updates/AppPlace.h"

#include <fcntl.h>
#include <unistd.h>

#include <cerrno>
#include <cstring>

#include "Base/Files/PersonFolders.h"
#include "Base/Text/Text.h"
#include "System/Processes/Child.h"

namespace plim_host::AppPlace {

Base::Path destination() { return Base::PersonFolders::data() / "plim/plim.app"; }

void tool(const std::string& program, const std::vector<std::string>& arguments) {
  System::Finished done;
  try {
    constexpr double longest = 600;
    done = System::run(program, arguments, {.seconds = longest});
  } catch (const System::ProcessError& error) {
    throw Failed(program + ": " + error.what());
  }
  if (done.exit.good()) return;
  const std::string said = Base::repaired(done.output + done.errors);
  throw Failed(Base::Path(program).filename().string() + ": " +
               (done.tookTooLong ? "took too long" : std::string(Base::trimmed(said))));
}

void copy(const Base::Path& source, const Base::Path& target) {
  try {
    Base::makeFolders(target.parent_path());
  } catch (const Base::FileError& error) {
    throw Failed(error.what());
  }
  if (std::filesystem::exists(std::filesystem::symlink_status(target))) {
    try {
      tool("gio", {"trash", target});
    } catch (const Failed& error) {
      throw Failed(target.string() + ": " + error.what());
    }
  }
  tool("cp", {"-a", "--", source, target});
  flush(target);
}

void flush(const Base::Path& application) {
  const auto flushOne = [](const Base::Path& path) {
    const Base::Descriptor its(open(path.c_str(), O_RDONLY | O_CLOEXEC | O_NOFOLLOW));
    if (!its || fsync(its.get()) < 0) throw Failed(path.string() + ": " + std::strerror(errno));
  };
  try {
    for (const auto& each : std::filesystem::recursive_directory_iterator(application)) {
      if (!each.is_symlink()) flushOne(each.path());
    }
  } catch (const std::filesystem::filesystem_error& error) {
    throw Failed(error.what());
  }
  flushOne(application);
}

void reopen(const Base::Path& application, pid_t after) {
  constexpr const char* script = R"(while kill -0 "$1" 2>/dev/null; do sleep 0.2; done; exec "$2")";
  const Base::Path program = application / "Contents/MacOS/plim-host";
  try {
    System::Child child({.program = "/bin/sh",
                         .arguments = {"-c", script, "sh", std::to_string(after), program.string()},
                         .environment = {},
                         .folder = "/",
                         .descriptors = {}});
    child.letGo();
  } catch (const System::ProcessError& error) {
    throw Failed(std::string("/bin/sh: ") + error.what());
  }
}

}  // namespace plim_host::AppPlace
