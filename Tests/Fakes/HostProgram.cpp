#include "Fakes/HostProgram.h"

#include "Fakes/Phone.h"
#include "PlimHost/Devices/PairingStore.h"

HostProgram::HostProgram(bool menuBar, const std::vector<std::string>& more) {
  if (!menuBar) arguments_.push_back("--no-menu-bar");
  arguments_.insert(arguments_.begin(), more.begin(), more.end());  // the first of two counts
  if (!std::filesystem::exists(identity_)) Base::writeFile(identity_, newIdentity());
  const Base::Descriptor output(open(log_.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600));
  child_.emplace(System::Launch{
      .program = program_, .arguments = arguments_, .descriptors = {{1, output.get()}, {2, output.get()}}});
}

std::string HostProgram::logged(const std::string& words) const {
  std::string found;
  EXPECT_TRUE(eventually([&] {
    const std::string text = log();
    const size_t at = text.find(words), end = text.find('\n', at);
    if (at == text.npos || end == text.npos) return false;
    found = text.substr(at + words.size(), end - at - words.size());
    return true;
  })) << log();
  return found;
}

void HostProgram::meet(Phone& phone, const std::string& name) const {
  plim_host::PairingStore::change([&](auto& devices) {
    if (std::ranges::find(devices, phone.key(), &PlimCore::DeviceRoster::Device::key) == devices.end()) {
      devices.push_back({phone.key(), name, Base::Date::now(), std::nullopt});
    }
  });
  // The host reads the list of devices again when it has changed.
  for (int tries = 0; tries < 50; tries++) {
    phone.connect("127.0.0.1", port(), logged("host key "), {.device = name});
    if (phone.next(PlimProtocol::MessageKind::hostSettings, 1)) return;
  }
  ADD_FAILURE() << "the host does not know " << name << "\n" << log();
}
