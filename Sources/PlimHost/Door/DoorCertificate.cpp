#include "PlimHost/Door/DoorCertificate.h"

#include <fmt/format.h>

#include <algorithm>

#include "Base/Text/ASCII.h"
#include "Base/Text/Text.h"
#include "PlimCore/Files/PlimFolder.h"
#include "PlimCore/Settings/Policy.h"
#include "System/Crypto/Certificates.h"
#include "System/Net/Stream.h"
#include "System/Processes/Child.h"

namespace plim_host {
namespace {

using Arguments = std::vector<std::string>;
using Failed = DoorCertificate::Failed;

constexpr const char* tool = "/usr/bin/openssl";

const std::string& password() { return PlimCore::Policy::standard().doorBundlePassword; }

/// Gives what it writes. `input` is for what no other program may see among the arguments.
std::string openssl(const Arguments& arguments, const std::string& input = {}) {
  const System::Finished done = System::run(tool, arguments, {.input = input});
  if (done.exit.good()) return done.output;
  throw Failed("openssl " + arguments.front() + ": " +
               std::string(Base::trimmed(Base::repaired(done.output + done.errors))));
}

/// False too for one that was written in part.
bool isKey(const Base::Path& file) {
  try {
    openssl({"pkey", "-in", file, "-noout"});
    return true;
  } catch (const Failed&) {
    return false;
  }
}

/// Throws Failed when it cannot serve.
System::Identity opened(const std::string& bundle) {
  try {
    return System::Identity::of(System::openPKCS12(bundle, password()));
  } catch (const System::PKCS12Error& problem) {
    throw Failed(fmt::format("OSStatus {}", problem.status));
  } catch (const System::NetError& problem) {
    throw Failed(problem.what());
  }
}

bool isLabel(std::string_view text) {
  return !text.empty() && text.size() <= 63 && text.front() != '-' && text.back() != '-' &&
         std::ranges::all_of(
             text, [](char each) { return Base::ASCII::isLetter(each) || Base::ASCII::isDigit(each) || each == '-'; });
}

}  // namespace

const Base::Path& DoorCertificate::root() {
  static const Base::Path path = PlimCore::PlimFolder::path() / "door";
  return path;
}

DoorCertificate::DoorCertificate(std::string name) : name_(std::move(name)), folder_(root() / name_) {
  if (!std::ranges::all_of(Base::split(name_, '.', true), isLabel)) throw Failed("not the name of a door: " + name_);
}

std::optional<DoorCertificate> DoorCertificate::last() {
  std::optional<DoorCertificate> last;
  std::error_code none;
  for (const auto& each : std::filesystem::directory_iterator(root(), none)) {
    if (!std::filesystem::exists(each.path() / "door.p12")) continue;
    DoorCertificate found(each.path().filename());
    if (!last || Base::changeDate(found.bundle()) > Base::changeDate(last->bundle())) last = found;
  }
  return last;
}

bool DoorCertificate::isGood(double seconds) const {
  try {
    identity();
  } catch (const Failed&) {
    return false;  // none, or one that was written in part
  }
  const std::optional<System::Validity> valid = System::validityOf(Base::readFile(chain()).value_or(""));
  return valid && valid->until > Base::Date::now().since1970 + seconds;
}

bool DoorCertificate::isDue(double before) const {
  const std::optional<System::Validity> valid = System::validityOf(Base::readFile(chain()).value_or(""));
  const double age = valid ? Base::Date::now().since1970 - valid->from : 0;
  return !isGood(std::clamp(age / 2, 0.0, before));
}

std::string DoorCertificate::request() const {
  Base::makeFolders(folder_, 0700);
  if (!isKey(key())) Base::writeFile(key(), openssl({"ecparam", "-name", "prime256v1", "-genkey", "-noout"}));
  const Base::Path settings = folder_ / "csr.cnf", request = folder_ / "csr.der";
  Base::writeFile(settings, fmt::format("[req]\n"
                                        "distinguished_name = dn\n"
                                        "req_extensions = ext\n"
                                        "prompt = no\n"
                                        "[dn]\n"
                                        "CN = {0}\n"
                                        "[ext]\n"
                                        "subjectAltName = DNS:{0}\n",
                                        name_));
  openssl({"req", "-new", "-key", key(), "-config", settings, "-outform", "DER", "-out", request});
  return Base::readFile(request).value();
}

void DoorCertificate::install(const std::string& chain) const {
  Base::Path fresh = this->chain();
  fresh += ".got";
  Base::writeFile(fresh, chain);
  // Other systems' readers know no newer ciphers.
  const std::string bundled = openssl({"pkcs12", "-export", "-inkey", key(), "-in", fresh, "-passout", "stdin",
                                       "-keypbe", "PBE-SHA1-3DES", "-certpbe", "PBE-SHA1-3DES", "-macalg", "sha1"},
                                      password() + "\n");
  opened(bundled);
  Base::writeFile(bundle(), bundled);
  Base::writeFile(this->chain(), chain);
  Base::removeFile(fresh);
}

System::Identity DoorCertificate::identity() const {
  try {
    return opened(Base::readFile(bundle()).value_or(""));
  } catch (const std::runtime_error& problem) {
    throw Failed(bundle().string() + ": " + problem.what());
  }
}

}  // namespace plim_host
