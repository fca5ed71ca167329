// The program "plim-autofill": fills a login, a code or a passkey of the vault into whatever started it. It reads one
// wish from its standard input (PlimFill/Fill/FillRequest.h has its form), lets the person choose in a window, and
// writes the answer to its standard output. It ends with 0, or with
//   1    the person cancelled
//   2    the wish cannot be read
//   100  there is no display, and nothing is filled without the person
//   101  nothing was chosen where the wish says that something was
//   102  the vault has a passkey beside which the site wants no other

#include <syslog.h>

#include <QApplication>
#include <QFontDatabase>
#include <QLocale>
#include <iostream>
#include <iterator>

#include "Base/Random.h"
#include "PlimFill/Fill/FillLine.h"
#include "PlimWords/LangHere.h"
#include "plim-autofill/Sheet.h"

using PlimFill::FillReply;
using PlimFill::FillWish;

namespace {

enum Status { filled = 0, cancelled = 1, unreadable = 2, needsPerson = 100, nothingChosen = 101, excluded = 102 };

/// No secret, account or site goes into the log.
void mark(const char* stage) {
  static const std::string request = Base::randomUUID();
  syslog(LOG_INFO, "request=%s stage=%s", request.c_str(), stage);
}

FillReply asked(const PlimFill::FillAsk& ask) {
  mark("sending");
  try {
    FillReply reply = PlimFill::FillLine::ask(ask);
    mark("replyReceived");
    return reply;
  } catch (...) {
    mark("replyFailed");
    throw;
  }
}

bool lacksChoice(const FillWish& wish) {
  const auto* record = std::get_if<FillWish::Record>(&wish.value);
  const auto* passkey = std::get_if<FillWish::Passkey>(&wish.value);
  return (record && record->name.empty()) || (passkey && passkey->record == "");
}

}  // namespace

int main(int count, char** arguments) {
  openlog("plim-autofill", LOG_PID, LOG_USER);
  std::optional<FillWish> wish;
  try {
    wish = Base::fromJSON<FillWish>(Base::JSON::parse(std::string(std::istreambuf_iterator<char>(std::cin), {})));
  } catch (const std::exception& error) {
    std::cerr << "plim-autofill reads what to fill from its input: " << error.what() << "\n";
    return unreadable;
  }
  mark("prepared");
  if (lacksChoice(*wish)) return nothingChosen;
  if (!std::getenv("DISPLAY") && !std::getenv("WAYLAND_DISPLAY")) return needsPerson;

  const QApplication application(count, arguments);
  std::vector<std::string> languages;
  for (const QString& each : QLocale::system().uiLanguages()) languages.push_back(each.toStdString());
  const PlimWords::Lang language =
      PlimWords::langHere(languages, [] { return !QFontDatabase::families(QFontDatabase::Korean).isEmpty(); });
  plim_autofill::Sheet sheet(PlimFill::FillRequest(std::move(*wish), asked), language);
  sheet.exec();
  mark(sheet.answer() ? "completing" : "cancelled");
  if (!sheet.answer()) return cancelled;
  const auto* reply = std::get_if<FillReply>(&*sheet.answer());
  if (!reply) return excluded;
  std::cout << Base::toJSON(*reply).encoded() << "\n";
  return filled;
}
