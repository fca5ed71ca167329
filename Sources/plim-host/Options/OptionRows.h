#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "PlimCore/Launch/LaunchSettings.h"
#include "PlimHost/Person/PersonFile.h"
#include "plim-host/Options/OptionEntry.h"

/// Makers of the usual entries. Texts are given in Korean and said in the reader's language.
namespace plim_host {

/// A text of a row: a phrase, written here as its key where it has no slots, or data, which is the same in every
/// language.
struct RowText {
  RowText(const char* key) : phrase(PlimWords::phraseOf(key)) {}
  RowText(const std::string& data) : phrase(PlimWords::phrase("%@", data)) {}
  RowText(PlimWords::Phrase phrase) : phrase(std::move(phrase)) {}
  PlimWords::Phrase phrase;
};

struct RowChoice {
  std::string id;
  RowText title;
  std::optional<RowText> detail = {};

  PlimProtocol::HostOption::Choice in(PlimWords::Lang lang) const;
};
std::vector<RowChoice> onOff(std::optional<RowText> whenOn = {}, std::optional<RowText> whenOff = "꺼져 있어요");

/// Where a row stands and what it is called.
struct RowPlace {
  std::string id;
  const char* page;
  RowText title;
  std::optional<RowText> section = {};

  PlimProtocol::HostOption row(PlimWords::Lang lang, std::string value,
                               const std::vector<RowChoice>& choices = {}) const;
};

/// One of a few choices that is kept in a file and counts at once.
struct RowSetting {
  std::vector<RowChoice> choices;
  std::function<std::string()> load;             ///< the id of the present choice
  std::function<void(const std::string&)> save;  ///< throws when it could not be saved
};
HostOptionEntry settingEntry(RowPlace place, RowSetting setting);

/// The setting is a field of a file's record, and its texts are the ids of the choices.
template <class Record, class Value>
RowSetting fieldSetting(const PersonFile<Record>& (*file)(), Value Record::*field, std::vector<RowChoice> choices) {
  return {.choices = std::move(choices),
          .load = [=] { return std::string(Base::textOf(file().load().*field)); },
          .save =
              [=](const std::string& picked) {
                file().change([&](Record& record) { record.*field = Base::fromText<Value>(picked).value(); });
              }};
}

/// A text or number that the host is started with; a change waits for the next start.
struct RowLaunchSetting {
  PlimCore::LaunchSetting setting;
  PlimProtocol::HostOption::Input input;
  std::function<std::optional<RowText>(const Host&)> hint = {};
  /// How a value from the command line is shown, which cannot be changed here.
  std::function<std::string(const std::string&, PlimWords::Lang)> shown;
  /// What is wrong with it now; missing when all is well.
  std::function<std::optional<PlimWords::Phrase>(const Host&)> problem = {};
};
HostOptionEntry launchEntry(RowPlace place, RowLaunchSetting launch);

/// Something that the host is started with or without; a change waits for the next start.
struct RowSwitch {
  PlimCore::LaunchSwitch which;
  std::function<RowText(const Host&)> whenOn = {};  ///< tells what it does
  /// As it stands where there is nothing to pick, and why.
  struct Settled {
    RowChoice now;
    PlimWords::Phrase why;
  };
  std::function<std::optional<Settled>(const Host&)> settled = {};
};
HostOptionEntry switchEntry(RowPlace place, RowSwitch what);

/// Why what needs the person's own plim service does not work here.
PlimWords::Phrase noService();
/// Phones that are away find this computer, whatever its address and port, once it has started again.
bool isFoundOutside(const Host& host);

/// How a door on this machine is shown; 0 is closed.
std::string doorText(uint16_t port, PlimWords::Lang lang);

}  // namespace plim_host
