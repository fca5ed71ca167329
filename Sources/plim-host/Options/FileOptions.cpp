#include "Base/Text/Coding.h"
#include "Desktop/Apps/Apps.h"
#include "PlimCore/Files/FileShare.h"
#include "PlimHost/Files/FileDisk.h"
#include "PlimHost/Log/Log.h"
#include "PlimProtocol/Messages/OptionPages.h"
#include "PlimProtocol/Messages/Options.h"
#include "PlimWords/Phrase.h"
#include "plim-host/Loop/Host.h"
#include "plim-host/Loop/HostDesktop.h"
#include "plim-host/Options/OptionBook.h"
#include "plim-host/Options/OptionRows.h"

namespace plim_host {
namespace {

using PlimCore::Policy;
using PlimProtocol::HostOption;

size_t filesIn(const std::string& folder, const Policy& policy) {
  try {
    return FileDisk(policy).list(folder).size();
  } catch (const std::exception&) {
    return 0;  // there is no such folder yet
  }
}

/// A folder through which files come and go; its button opens it for the person.
HostOptionEntry folderEntry(const char* id, std::string PlimCore::CorePolicy::*folder, const char* title) {
  const RowPlace place{id, PlimProtocol::OptionPages::files, title};
  auto rows = [=](const Host& host, PlimWords::Lang lang) {
    const size_t count = filesIn(host.policy.*folder, host.policy);
    HostOption row = place.row(lang, say(PlimWords::phrase("%@개", count), lang));
    row.change = HostOption::Change::elsewhere;
    row.how = host.policy.*folder;
    row.action = RowChoice{HostOption::opens, "Finder에서 열기", "누르면 Mac에서 이 폴더가 열려요"}.in(lang);
    return std::vector{std::move(row)};
  };
  auto open = [=](Host& host, const PlimProtocol::ChangeOption&, const std::string&) {
    const auto path = PlimCore::FileShare::normalize(host.policy.*folder, Base::homeFolder().string());
    if (!path) return;
    host.work.start([&apps = *host.desktop.apps, path = *path] {
      Base::runGuarded("files", [&] { Base::makeFolders(path, 0700); });
      const std::string address = "file://" + Base::percentEncoded(path, "/");
      if (Desktop::Apps::Failure failure = apps.openAddress(address, std::nullopt)) logLine(address + ": " + *failure);
    });
  };
  return {.id = id, .rows = rows, .pick = open};
}

}  // namespace

HostOptionEntries fileOptions() {
  return {folderEntry("files.inbox", &Policy::fileInbox, "받은 파일 (inbox)"),
          folderEntry("files.outbox", &Policy::fileOutbox, "보낼 파일 (outbox)")};
}

}  // namespace plim_host
