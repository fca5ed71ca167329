#pragma once

#include <iterator>
#include <memory>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "Base/JSON/Record.h"
#include "PlimProtocol/Messages/Keeping.h"
#include "PlimWords/Phrase.h"

/// Everything that the person can set or manage, as the settings window and the devices show it: rows on pages, and one
/// change at a time. Texts are in the receiver's language.
namespace PlimProtocol {

struct HostOption {
  /// A value to pick, or a button.
  struct Choice {
    std::string id;
    std::string title;
    std::optional<std::string> detail;
    std::optional<std::string> confirm;  ///< to be agreed to before
    std::optional<bool> owner;           ///< only after a check that it is the owner
    bool operator==(const Choice&) const = default;
  };

  /// When a change takes effect: at once, at the host's next start; or it is made outside of the options.
  enum class Change { live, restart, elsewhere };
  enum class Input { number, text };

  /// How the row is drawn.
  struct Control {
    enum class Kind {
      keep,    ///< the entry of a value, with the button `choice`
      button,  ///< `choice`
      pick,    ///< one of the choices, in a menu when there are many
      field,   ///< an entry of the kind `input`
      toggle,
      cards,  ///< the choices with their details
      shown   ///< the value, to read only
    };
    Kind kind;
    std::optional<Choice> choice;
    bool menu;
    std::optional<Input> input;
    bool operator==(const Control&) const = default;
  };

  // Ids and values with a meaning of their own.
  static constexpr const char* copy = "copy";     ///< the button copies the value
  static constexpr const char* pad = "pad";       ///< of the row that welcomes a device
  static constexpr const char* opens = "open";    ///< opens a note
  static constexpr const char* shows = "reveal";  ///< shows a hidden value
  static constexpr const char* restartID = "restart";
  static constexpr const char* plimScreenID = "plimScreen";

  std::string id;
  std::string group;  ///< the title of its page, in Korean until a book is made of the rows
  std::string title;
  std::string value;  ///< the id of the current choice, what was typed, or the text that is shown
  std::vector<Choice> choices;
  Change change = Change::live;
  std::optional<std::string> how;   ///< how it is changed where it cannot be changed here
  std::optional<std::string> next;  ///< waits for the next start
  std::optional<Input> input;
  std::optional<Choice> action;  ///< its one button
  std::optional<bool> waits;     ///< true when the person has to do something
  std::optional<Choice> keeps;   ///< the button of a row on which a value is entered for the vault
  std::optional<std::string> section;
  // Of rows of the vault:
  std::optional<KeepLogin> login;
  std::optional<bool> takesOneTime;
  std::optional<bool> note;
  std::optional<bool> opensNote;
  std::optional<bool> reveals;

  /// The title of the current choice, else the value.
  std::string valueTitle() const { return titleOf(value); }
  /// The value that will count after the next start.
  const std::string& picked() const { return next ? *next : value; }
  std::optional<std::string> nextTitle() const { return next ? std::optional(titleOf(*next)) : std::nullopt; }
  std::optional<std::string> pickedDetail() const;
  /// The choices are "on" and "off".
  bool isSwitch() const;
  /// Each choice has a detail.
  bool explained() const;
  bool pickable() const { return (!choices.empty() || input) && change != Change::elsewhere; }
  Control control() const;
  /// The value is that of a button of this row.
  bool presses(std::string_view pressed) const;
  /// It can be picked or entered, as far as the row itself can.
  bool offers(std::string_view picked) const;

  bool operator==(const HostOption&) const = default;

 private:
  const Choice* choice(std::string_view id) const;
  std::string titleOf(std::string_view id) const;
};

constexpr auto textsOf(HostOption::Change) {
  using Change = HostOption::Change;
  return Base::texts<Change>({{Change::live, "live"}, {Change::restart, "restart"}, {Change::elsewhere, "elsewhere"}});
}
constexpr auto textsOf(HostOption::Input) {
  return Base::texts<HostOption::Input>({{HostOption::Input::number, "number"}, {HostOption::Input::text, "text"}});
}
BASE_JSON(HostOption::Choice);
BASE_JSON(HostOption);

/// Set this row, or press this button.
struct ChangeOption {
  std::string id;
  std::string value;

  /// What tells the row from others of its kind, behind the first ".".
  std::string part() const { return id.substr(id.find('.') + 1); }
  bool operator==(const ChangeOption&) const = default;
};
BASE_JSON(ChangeOption);

/// A page as the list of pages shows it.
struct OptionPage {
  std::string title;
  std::string symbol;
  std::string summary;
  std::optional<std::string> key;  ///< of a known page
  bool operator==(const OptionPage&) const = default;
};
BASE_JSON(OptionPage);

struct OptionSection {
  std::optional<std::string> title;
  std::vector<HostOption> rows;
  bool operator==(const OptionSection&) const = default;
};

/// Rows in the order of the book. They lie in parts that copies share: a full vault has thousands of them, and they are
/// compared after every event.
class HostOptionRows {
 public:
  struct Part {
    explicit Part(std::vector<HostOption> rows);
    /// Of rows as they are built, with the Korean titles of their pages.
    Part(std::vector<HostOption> rows, PlimWords::Lang lang);

    std::vector<HostOption> rows;
    std::vector<std::string> pages;  ///< their titles as they were built
    bool waits;                      ///< any row for the person
  };
  using Parts = std::vector<std::shared_ptr<const Part>>;

  class Iterator {
   public:
    using value_type = HostOption;
    using difference_type = std::ptrdiff_t;
    using reference = const HostOption&;
    using pointer = const HostOption*;
    using iterator_category = std::forward_iterator_tag;

    Iterator() = default;
    Iterator(Parts::const_iterator part, Parts::const_iterator end) : part_(part), end_(end) { settle(); }
    reference operator*() const { return (*part_)->rows[at_]; }
    pointer operator->() const { return &**this; }
    Iterator& operator++() {
      at_++;
      settle();
      return *this;
    }
    Iterator operator++(int) {
      Iterator before = *this;
      ++*this;
      return before;
    }
    bool operator==(const Iterator&) const = default;

   private:
    void settle() {
      for (; part_ != end_ && at_ == (*part_)->rows.size(); ++part_) at_ = 0;
    }

    Parts::const_iterator part_ = {}, end_ = {};
    size_t at_ = 0;
  };
  using value_type = HostOption;
  using const_iterator = Iterator;

  HostOptionRows() = default;
  HostOptionRows(std::vector<HostOption> rows) : parts_{std::make_shared<const Part>(std::move(rows))} {}
  HostOptionRows(std::initializer_list<HostOption> rows) : HostOptionRows(std::vector(rows)) {}
  explicit HostOptionRows(Parts parts) : parts_(std::move(parts)) {}

  const Parts& parts() const { return parts_; }
  Iterator begin() const { return {parts_.begin(), parts_.end()}; }
  Iterator end() const { return {parts_.end(), parts_.end()}; }

  bool operator==(const HostOptionRows& other) const;

 private:
  Parts parts_;
};
BASE_JSON(HostOptionRows);

/// All rows, in the order of the book.
struct HostOptions {
  HostOptionRows options;
  std::optional<std::string> note;  ///< about the last change that the receiver asked for
  std::optional<std::vector<OptionPage>> pages;
  std::optional<bool> historyPage;

  /// The book of these rows for one language.
  static HostOptions of(std::vector<HostOption> rows, PlimWords::Lang lang);
  static HostOptions of(HostOptionRows::Parts parts, PlimWords::Lang lang);

  const HostOption* row(std::string_view id) const;
  std::vector<std::string> groups() const;
  HostOptions noting(std::optional<std::string> note) const;
  /// Why the change may not be made; missing when it may.
  std::optional<std::string> refusal(const ChangeOption& change, PlimWords::Lang lang) const;
  /// The change is allowed and changes something.
  bool accepts(const ChangeOption& change) const;
  /// Rows that wait for the person.
  std::vector<HostOption> waiting() const;
  /// Rows with a value that waits for the next start.
  std::vector<HostOption> pending() const;
  /// The row whose button starts the host again.
  const HostOption* restart() const;
  /// The titles of the other rows of the row's page.
  std::set<std::string> kept(const HostOption& by) const;

  std::vector<OptionPage> shownPages() const;
  std::vector<OptionSection> sections(std::string_view page) const;

  bool operator==(const HostOptions&) const = default;
};
BASE_JSON(HostOptions);

}  // namespace PlimProtocol
