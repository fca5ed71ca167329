#include "PlimHost/Updates/AppSignature.h"

#include <BuildSettings.h>

#include <map>
#include <stdexcept>
#include <vector>

#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "System/Crypto/Digest.h"
#include "System/Crypto/P256.h"

namespace plim_host::AppSignature {
namespace {

namespace fs = std::filesystem;

constexpr const char* place = "Contents/signature";
constexpr std::string_view title = "plim release 1\n";

using Digests = std::map<std::string, std::string>;  ///< by the file's place in the application

/// "DIGEST x NAME" for a program, "DIGEST - NAME" for any other file.
Digests listed(std::string_view text) {
  Digests digests;
  for (std::string_view line : Base::split(text, '\n')) {
    const size_t name = line.find(' ', line.find(' ') + 1);
    if (name == std::string_view::npos) throw std::runtime_error("its signature cannot be read");
    digests.emplace(line.substr(name + 1), line.substr(0, name));
  }
  return digests;
}

std::string nameIn(const Base::Path& application, const fs::directory_entry& entry) {
  return entry.path().lexically_relative(application).string();
}

/// What a link leads to is not the application's own, and could change.
void refuseLink(const Base::Path& application) {
  if (fs::is_symlink(application)) throw std::runtime_error("it is a link");
}

/// All files and folders of the application. Throws where one is anything else.
std::vector<fs::directory_entry> entriesOf(const Base::Path& application) {
  refuseLink(application);
  std::vector<fs::directory_entry> all;
  for (const fs::directory_entry& each : fs::recursive_directory_iterator(application)) {
    if (each.is_symlink() || (!each.is_directory() && !each.is_regular_file())) {
      throw std::runtime_error(nameIn(application, each) + " is no ordinary file");
    }
    all.push_back(each);
  }
  return all;
}

Digests found(const Base::Path& application) {
  Digests digests;
  for (const fs::directory_entry& each : entriesOf(application)) {
    const std::string name = nameIn(application, each);
    if (each.is_directory() || name == place) continue;
    const bool runs = (each.status().permissions() & fs::perms::owner_exec) != fs::perms::none;
    digests.emplace(name, Base::hex(System::sha256(Base::readFile(each.path()).value_or(""))) + (runs ? " x" : " -"));
  }
  return digests;
}

}  // namespace

std::string releaseKey() { return PLIM_RELEASE_KEY; }

void check(const Base::Path& application, const std::string& key) {
  const std::optional<std::string> publicKey = Base::fromHex(key);
  if (!publicKey || publicKey->empty()) throw std::runtime_error("this build has no key of the releases");
  refuseLink(application);
  const std::string text = Base::readFile(application / place).value_or("");
  const size_t end = text.find('\n');
  if (end == std::string::npos) throw std::runtime_error("it has no signature");
  const std::string_view signature = std::string_view(text).substr(0, end),
                         list = std::string_view(text).substr(end + 1);
  if (!System::signedBy(*publicKey, Base::fromHex(signature).value_or(""), list) || !list.starts_with(title)) {
    throw std::runtime_error("its signature is not that of the releases");
  }
  const Digests wanted = listed(list.substr(title.size())), there = found(application);
  for (const auto& [name, digest] : wanted) {
    const auto its = there.find(name);
    if (its == there.end()) throw std::runtime_error(name + " is missing");
    if (its->second != digest) throw std::runtime_error(name + " was changed");
  }
  for (const auto& [name, digest] : there) {
    if (!wanted.contains(name)) throw std::runtime_error(name + " was added");
  }
}

void fitModes(const Base::Path& application) {
  constexpr auto plain = fs::perms(0644), runs = fs::perms(0755);
  const std::vector<fs::directory_entry> all = entriesOf(application);
  fs::permissions(application, runs);
  for (const fs::directory_entry& each : all) {
    const bool isRun = each.is_directory() || (each.status().permissions() & fs::perms::owner_exec) != fs::perms::none;
    fs::permissions(each.path(), isRun ? runs : plain);
  }
}

}  // namespace plim_host::AppSignature
