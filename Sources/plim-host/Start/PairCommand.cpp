#include "plim-host/Start/PairCommand.h"

#include <fmt/format.h>
#include <signal.h>

#include <algorithm>
#include <cstdlib>
#include <filesystem>

#include "Base/Random.h"
#include "Base/Text/Coding.h"
#include "Base/Text/Text.h"
#include "Desktop/Session/Session.h"
#include "PlimCore/Settings/Policy.h"
#include "PlimHost/Devices/PairingStore.h"
#include "PlimHost/Log/HostRunFile.h"
#include "PlimHost/Log/Log.h"
#include "PlimHost/Person/OwnLanguage.h"
#include "PlimHost/Service/ServiceCommands.h"
#include "PlimLink/KeyFingerprint.h"
#include "PlimProtocol/Messages/Pairing.h"
#include "PlimWords/Phrase.h"
#include "System/Library.h"
#include "System/Net/LocalAddresses.h"
#include "plim-host/OwnWindows/QtScale.h"
#include "plim-host/Start/CommandLine.h"

namespace plim_host {
namespace {

using PlimWords::phrase;

/// The offer of this window. Another window may have put its own in its place.
struct OwnOffer {
  const PairingStore::Offer offer;
  const Base::Date since = Base::Date::now();

  bool stands() const {
    const std::optional<PairingStore::Offer> stored = PairingStore::offer();
    return stored && stored->code == PairingStore::keptCode(offer.code);
  }
  void withdraw() const {
    if (stands()) PairingStore::removeOffer();
  }
  /// Whether a device has come in since.
  bool hasPaired() const {
    constexpr double second = 1;  // the list keeps whole ones
    try {
      return std::ranges::any_of(PairingStore::devices(),
                                 [&](const auto& each) { return each.pairedAt.since1970 > since.since1970 - second; });
    } catch (const std::exception&) {
      return false;
    }
  }
  std::optional<PlimWords::Phrase> end() const {
    if (!PairingStore::offer()) {
      const bool isUsed = hasPaired();
      fmt::print("{}\n", isUsed ? "pairing: the QR was used" : "pairing: the QR was taken back");
      return isUsed ? phrase("끝났어요. 폰을 확인하세요.") : phrase("이 QR은 더 쓸 수 없어요. 다시 실행하세요.");
    }
    if (stands() && Base::Date::now() < offer.until) return std::nullopt;
    withdraw();
    fmt::print("pairing: the QR ran out\n");
    return phrase("시간이 지났어요. 다시 실행하세요.");
  }
};

/// "2024-05-01 09:30:00 +0000".
std::string textOf(Base::Date date) {
  std::string text = date.iso8601();
  text.replace(text.find('T'), 1, " ");
  text.replace(text.find('Z'), 1, " +0000");
  return text;
}

}  // namespace

std::vector<std::string> flagsOfHost() {
  const std::optional<PlimCore::HostRunMark> host = HostRunFile::last();
  if (!host) return {};
  const std::string process = fmt::format("/proc/{}/", host->pid);
  const std::string line = Base::readFile(process + "cmdline").value_or("");
  const std::vector<std::string_view> words = Base::split(line, '\0', true);  // an empty one comes last
  if (words.size() < 3 || !words[0].ends_with("plim-host") || !words[1].starts_with("--")) return {};
  std::filesystem::current_path(process + "cwd");  // their paths may begin there
  return {words.begin() + 1, words.end() - 1};
}

int pairDevice(const std::vector<std::string>& arguments) {
  const PlimCore::Policy& policy = PlimCore::Policy::standard();
  const Launch launch = launchOf(arguments.empty() ? flagsOfHost() : arguments);
  const std::optional<std::string> key = PlimLink::KeyFingerprint::ofCertificate(identityOf(launch).certificates.at(0));
  if (!std::getenv("DISPLAY")) fail("pairing: there is no display to show the QR on");
  if (launch.port == 0) fail("pairing: the host's port is not known; start both with the same --port");

  const OwnOffer own{{Base::hex(Base::randomBytes(static_cast<size_t>(policy.pairingCodeBytes))),
                      {Base::Date::now().since1970 + policy.pairingCodeLifetime}}};
  try {
    PairingStore::save(own.offer);
  } catch (const std::exception& error) {
    fail(std::string("pairing offer: ") + error.what());
  }
  const PlimProtocol::PairingInvite invite{.name = Desktop::computerName(),
                                           .host = key.value_or(""),
                                           .code = own.offer.code,
                                           .addresses = System::LocalAddresses::ipv4(),
                                           .port = launch.port,
                                           .until = own.offer.until};
  fmt::print("pairing: scan the QR with the plim app on the phone, until {} ({})\n", textOf(own.offer.until),
             Base::joined(invite.addresses, ", "));
  const auto said = [lang = ownLanguage()](const PlimWords::Phrase& phrase) { return say(phrase, lang); };
  const PairingShown shown{
      .code = System::QRCode::of(invite.text()),
      .title = said(phrase("plim 기기 추가")),
      .heading = said(phrase("iPhone의 plim 앱에서\n이 QR을 찍으세요")),
      .note = said(phrase("찍은 폰만 이 Mac을 보고 조작할 수 있어요.")),
      .codeName = said(phrase("폰 카메라로 찍는 코드예요")),
      .waiting = said(phrase("기다리는 중")),
      .left = [&] { return std::max(0.0, own.offer.until.since1970 - Base::Date::now().since1970); },
      .leftText =
          [&](int64_t seconds) { return said(phrase("%@:%@ 남음", seconds / 60, fmt::format("{:02}", seconds % 60))); },
      .end = [&]() -> std::optional<std::string> {
        const std::optional<PlimWords::Phrase> end = own.end();
        return end ? std::optional(said(*end)) : std::nullopt;
      },
      .look = policy.pairWindowLook,
      .endShown = policy.pairWindowEndShown};
  const QtScale scale;
  System::Library::own("plim-host-windows.so").get<void(const PairingShown&)>("showPairing")(shown);
  own.withdraw();
  return 0;
}

void PairingWindow::open(const std::vector<std::string>& hostFlags) {
  if (shown_) shown_->signal(SIGTERM);
  System::Launch launch{.program = "/proc/self/exe", .arguments = {"pair"}, .descriptors = {{1, 1}, {2, 2}}};
  // No others: the host may have come up in spite of one that this build does not know.
  for (const char* each : {"--port", "--identity", "--password"}) {
    if (const auto value = ServiceCommands::value(each, hostFlags)) {
      launch.arguments.insert(launch.arguments.end(), {each, *value});
    }
  }
  shown_ = std::make_unique<System::Child>(launch);
  shown_->letGo();
}

}  // namespace plim_host
