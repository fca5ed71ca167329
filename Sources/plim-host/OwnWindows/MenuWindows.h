#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "PlimProtocol/Messages/Options.h"

namespace plim_host {

/// The rows of the panel that open or start something.
enum class MenuCommand { pair, watchTab, watchDemo, comment, pairApp, log, vault, settings, quit };

/// What the panel shows, in the person's language.
struct MenuPage {
  struct Waiting {
    std::string id;  ///< of its option
    std::string title;
    std::optional<PlimProtocol::HostOption::Choice> action;
    bool operator==(const Waiting&) const = default;
  };
  /// What somebody needs the person's word for. Devices show it too, and the first answer counts.
  struct Question {
    enum class Takes { nothing, text, secret };

    int64_t id = 0;  ///< of its card
    std::string text;
    std::string command;  ///< that would run; empty for none, as all below
    std::string said;     ///< whose own words follow, of which plim knows nothing
    std::string value;    ///< that it is about, where the text leaves it out
    std::string note;
    std::string unread;                ///< tells that a long text has to be read before more than a no can be answered
    std::vector<std::string> buttons;  ///< the first declines
    int64_t primary = -1;
    std::vector<int64_t> owner;  ///< buttons that only the owner of this machine may press
    Takes takes = Takes::nothing;
    std::string hint;            ///< what the field for it is
    std::vector<int64_t> typed;  ///< buttons that do nothing while it is empty
    bool hasWindow = false;      ///< what it is about came up by itself, in a window of its own
    bool operator==(const Question&) const = default;
  };
  struct Device {
    uint64_t link = 0;
    std::string name;
    std::string route;
    std::string numbers;
    std::string showing;
    bool operator==(const Device&) const = default;
  };
  struct Line {
    std::string time;
    std::string text;
    std::string risk;  ///< empty for none
    bool operator==(const Line&) const = default;
  };
  struct Agent {
    bool stopped = false;
    bool atWork = false;
    std::string status;
    std::string who;  ///< empty while none is at work
    std::vector<Line> lines;
    std::string note;
    std::string button;
    bool operator==(const Agent&) const = default;
  };
  struct Row {
    MenuCommand command;
    std::string title;
    std::string off = {};  ///< why it cannot be picked; empty when it can
    bool operator==(const Row&) const = default;
  };

  std::string connected;
  std::vector<Question> questions;
  std::vector<Waiting> waiting;
  std::vector<Device> devices;
  std::string drop;  ///< the button of each device
  Agent agent;
  std::string quality;
  std::vector<std::string> qualities;
  int chosenQuality = 0;
  std::vector<Row> rows;

  bool operator==(const MenuPage&) const = default;
};

/// The sign that tells of an agent at work while nothing else of plim is open.
struct PillLook {
  enum class Mark { acting, reading, waiting, stopped };
  Mark mark = Mark::acting;
  std::string title;
  /// With the seconds that are left of a wait.
  std::function<std::string(double left)> detail;
  std::string button;
  double seconds = 0;  ///< until it goes away
  double total = 0;    ///< of the whole wait, in seconds
};

/// The item in the tray with its panel, and the sign of agents at work. Calls come from any thread, return at once and
/// are followed in their order.
class MenuWindows {
 public:
  /// What the person does there. Called on the thread of the windows; nothing in it waits.
  struct Picks {
    std::function<void()> opened;
    std::function<void(bool)> stopAgents;
    std::function<void(int place)> quality;
    std::function<void(const MenuPage::Question&, int64_t button, const std::string& typed)> answer;
    /// A window of ours stays above the others, or no longer.
    std::function<void(uint32_t window, bool above)> keepAbove;
    std::function<void(const MenuPage::Waiting&)> settle;
    std::function<void(uint64_t link)> drop;
    std::function<void(MenuCommand)> command;
  };

  virtual ~MenuWindows() = default;
  /// Puts the item into the tray. Where the desktop has no tray after so many seconds, the panel is a window and opens.
  virtual void begin(Picks picks, double patience) = 0;
  virtual void show(const MenuPage& page) = 0;
  /// Opens the panel as a window and brings it to the front: below the tray only a mouse gets to it.
  virtual void open() = 0;
  /// Shows the panel above all windows until its questions are answered; the person goes on typing where they are.
  virtual void ask() = 0;
  /// Missing, it goes away.
  virtual void showPill(const std::optional<PillLook>& look) = 0;
};

}  // namespace plim_host
