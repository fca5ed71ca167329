#include "Desktop/Accessibility/Reading.h"

#include <atspi/atspi-constants.h>
#include <gio/gio.h>

#include "Base/Text/Text.h"
#include "Desktop/Accessibility/LongList.h"
#include "Desktop/Accessibility/Names.h"
#include "Desktop/Accessibility/Popovers.h"
#include "Desktop/Accessibility/RichText.h"
#include "Desktop/Accessibility/Values.h"

namespace Desktop {

namespace {

/// Asks a program for its toolkit, whose habits are known once `done` is called.
void askToolkit(Conversation& conversation, const std::string& program, Conversation::Answer done) {
  const Element root(program, rootPath);
  conversation.get(root, Bus::toolkitName, [&conversation, root, done = std::move(done)](Code code, GVariant* values) {
    if (code != Code::ok) return done(code, values);
    conversation.get(root, Bus::toolkitVersion,
                     [&conversation, root, name = Values::text(values), done](Code code, GVariant* values) {
                       conversation.line().know(root.program(), &Line::Known::habits,
                                                &habitsNamed(name, Values::text(values)));
                       done(code, values);
                     });
  });
}

bool oneOf(std::string_view role, std::initializer_list<std::string_view> roles) {
  return std::find(roles.begin(), roles.end(), role) != roles.end();
}

/// Elements that only hold others or show a text: there are many, and they say little more than their title.
bool isPlain(std::string_view role) {
  return oneOf(role, {"AXGroup", "AXStaticText", "AXScrollArea", "AXScrollBar", "AXUnknown"});
}

/// The two names of a button that were joined may be the same, but for the mark of the letter that chooses it: "_Quit
/// Quit".
std::string saidOnce(const std::string& name) {
  for (size_t at = name.find(' ', name.size() / 2 - name.size() / 16); at != name.npos && at <= name.size() / 2 + 1;
       at = name.find(' ', at + 1)) {
    std::string second = name.substr(at + 1);
    if (Base::replaced(name.substr(0, at), "_", "") == second) return second;
  }
  return name;
}

/// What was written as a page.
std::string withoutTags(std::string text) {
  if (!text.starts_with('<')) return text;
  std::string plain;
  for (size_t at = 0; at < text.size();) {
    const size_t tag = std::min(text.find('<', at), text.size()), end = std::min(text.find('>', tag), text.size());
    plain.append(text, at, tag - at);
    if (!plain.empty() && plain.back() != ' ') plain += ' ';
    at = end + 1;
  }
  return std::string(Base::trimmed(plain));
}

/// The reading of one element, in two rounds of questions: what it is, and then what is worth knowing of that.
class Job : public std::enable_shared_from_this<Job> {
 public:
  Job(Conversation& conversation, const Element& element, Detail detail, std::function<void(Reading&)> done)
      : conversation_(conversation), detail_(detail), done_(std::move(done)) {
    it_.element = element;
  }

  void begin() {
    next_ = &Job::describe;
    ask(Bus::getRole, nullptr, [](Job& job, Code code, GVariant* values) {
      job.it_.properties.code = code;
      job.it_.role = Values::number(values).value_or(0);
    });
    ask(Bus::getState, nullptr, [](Job& job, Code code, GVariant* values) {
      job.statesRead_ = code == Code::ok;
      job.it_.states = Values::states(values);
    });
    // What is asked, and how, goes by its habits.
    if (!conversation_.line().known(it_.element.program(), &Line::Known::habits))
      return askToolkit(conversation_, it_.element.program(), part([](Job&, Code, GVariant*) {}));
    // With little under way it is the rounds that take time, with much the questions.
    bool littleUnderWay = conversation_.open(it_.element.program()) < Conversation::most / 4;
    if (detail_ != Detail::glance && littleUnderWay) askCommon();
  }

 private:
  using Take = void (*)(Job& job, Code code, GVariant* values);

  Conversation::Answer part(Take take) {
    open_++;
    return [job = shared_from_this(), take](Code code, GVariant* values) {
      take(*job, code, values);
      if (--job->open_ == 0) job->goOn();
    };
  }
  void ask(Method method, GVariant* arguments, Take take) {
    conversation_.ask(it_.element, method, arguments, part(take));
  }
  void get(Method property, Take take) { conversation_.get(it_.element, property, part(take)); }

  void goOn() {
    while (open_ == 0 && next_) (this->*std::exchange(next_, nullptr))();
    if (open_ == 0) finish();
  }

  void finish() {
    if (it_.properties.concealed && hidden().isPart(it_.element)) {
      Properties& properties = it_.properties;
      for (std::string* each : {&properties.title, &properties.description, &properties.placeholder}) each->clear();
    }
    if (auto done = std::exchange(done_, nullptr)) done(it_);
  }

  Hidden& hidden() const { return conversation_.line().hidden(); }
  const Habits& habits() const { return conversation_.habits(it_.element); }

  /// Whether the element's words are a text of its own, and no name or elements in it.
  bool holdsWords() const {
    constexpr uint32_t inDocuments[] = {ATSPI_ROLE_HEADING, ATSPI_ROLE_PARAGRAPH, ATSPI_ROLE_PAGE,
                                        ATSPI_ROLE_CAPTION, ATSPI_ROLE_FOOTNOTE,  ATSPI_ROLE_BLOCK_QUOTE};
    constexpr uint32_t inPages[] = {
        ATSPI_ROLE_SECTION,           ATSPI_ROLE_LABEL,          ATSPI_ROLE_LIST_ITEM,
        ATSPI_ROLE_TABLE_CELL,        ATSPI_ROLE_STATIC,         ATSPI_ROLE_DESCRIPTION_TERM,
        ATSPI_ROLE_DESCRIPTION_VALUE, ATSPI_ROLE_DOCUMENT_FRAME, ATSPI_ROLE_ARTICLE};
    if (isField(it_.properties.role)) return false;
    return (habits().paragraphsHoldWords && std::ranges::count(inDocuments, it_.role) > 0) ||
           (habits().boxesHoldWords && std::ranges::count(inPages, it_.role) > 0);
  }

  bool mayBeScrolledAway() const {
    return habits().hiddenRowsHavePlaces && oneOf(it_.properties.role, {"AXRow", "AXCell"});
  }

  bool mayHoldPage() const {
    const bool isBox = it_.role == ATSPI_ROLE_FILLER || it_.role == ATSPI_ROLE_SCROLL_PANE;
    return isBox && !it_.states.has(ATSPI_STATE_VISIBLE) && habits().boxesTellNothing;
  }

  bool mayBeInOpenMenu() const {
    const bool isItem = oneOf(it_.properties.role, {"AXMenu", "AXMenuItem"});
    return isItem && it_.states.has(ATSPI_STATE_VISIBLE) && habits().itemsTellNothing;
  }

  /// Closed menus keep their contents in the tree, and say so in different ways.
  bool isShown() const {
    bool showing = it_.states.has(ATSPI_STATE_SHOWING);
    bool onlyWhenOpen = oneOf(it_.properties.role, {"AXMenu", "AXMenuItem"}) || it_.role == ATSPI_ROLE_SEPARATOR;
    if (onlyWhenOpen && !habits().listsOnlyOpenMenus) return showing;
    return showing || it_.states.has(ATSPI_STATE_VISIBLE);
  }

  void describe() {
    Properties& properties = it_.properties;
    if (properties.code != Code::ok) return;
    takeRole();
    it_.shown = isShown();
    const bool holdsPage = it_.role == ATSPI_ROLE_DOCUMENT_WEB || it_.role == ATSPI_ROLE_INTERNAL_FRAME ||
                           it_.role == ATSPI_ROLE_SCROLL_PANE;
    it_.isHiddenPage = holdsPage && habits().listsHiddenPages && !it_.states.has(ATSPI_STATE_SHOWING);
    properties.focused = it_.states.has(ATSPI_STATE_FOCUSED);
    properties.selected = it_.states.has(ATSPI_STATE_SELECTED);
    const bool isEditable =
        it_.states.has(ATSPI_STATE_EDITABLE) || (it_.role == ATSPI_ROLE_SPIN_BUTTON && habits().callsNumbersReadOnly);
    properties.readOnly = statesRead_ && habits().tellsEditable && properties.role == "AXTextField" &&
                          (!isEditable || it_.states.has(ATSPI_STATE_READ_ONLY));
    if (it_.role == ATSPI_ROLE_PAGE_TAB && habits().focusesTabInFront) {
      properties.selected = std::exchange(properties.focused, false);
    }
    properties.loading = it_.role == ATSPI_ROLE_DOCUMENT_WEB && it_.states.has(ATSPI_STATE_BUSY);
    // File managers tell nothing of their icons.
    const bool tells = it_.role != ATSPI_ROLE_APPLICATION && it_.role != ATSPI_ROLE_ICON;
    if (statesRead_) properties.enabled = isEnabled(it_.states) || !tells;
    bool hiddenTab = it_.role == ATSPI_ROLE_PAGE_TAB && properties.enabled == false && habits().tabsArePages;
    if (hiddenTab) {
      properties.role = "AXGroup";
      properties.enabled = true;
      properties.selected = false;
    }
    if (!it_.shown && detail_ != Detail::full && mayBeScrolledAway()) return askFrame();
    if (!it_.shown && detail_ != Detail::full && (mayHoldPage() || mayBeInOpenMenu())) {
      next_ = &Job::takeWhatHasAPlace;
      return askFrame();
    }
    askDetails();
  }

  /// What agents do not read is a field for a password, whatever its program calls it.
  void takeRole() {
    Properties& properties = it_.properties;
    properties.role = roleName(it_.role, it_.states);
    // A label of a web page is the frame around its words, and often around the field that they name.
    if (it_.role == ATSPI_ROLE_LABEL && habits().isBrowser) properties.role = "AXGroup";
    if (mayShowDots() && hidden().showsDots(it_.element)) properties.role = "AXSecureTextField";
    properties.subrole.reset();
    if (properties.role == "AXSecureTextField") properties.subrole = properties.role;
    if (it_.role == ATSPI_ROLE_TERMINAL) properties.subrole = "AXTerminal";
    notePassword();
    properties.concealed =
        hidden().concealed(it_.element) ||
        (isField(properties.role) && properties.role != "AXSecureTextField" && hidden().wasPassword(it_.element));
    properties.plainRole = properties.concealed ? std::exchange(properties.role, "AXSecureTextField") : "";
  }

  /// Whether it may be a field for a password that calls itself a plain one.
  bool mayShowDots() const { return habits().tellsPasswords && roleName(it_.role, it_.states) == "AXTextField"; }

  /// Its place is asked once: a page may make the field anew to show what is in it.
  void notePassword() {
    if (it_.properties.role != "AXSecureTextField" || hidden().wasPassword(it_.element)) return;
    hidden().notePassword(it_.element, {});
    conversation_.get(
        it_.element, Bus::parent, part([](Job& job, Code, GVariant* values) {
          const std::optional<Element> parent = Values::element(values);
          if (!parent) return;
          job.conversation_.ask(
              job.it_.element, Bus::getIndexInParent, nullptr,
              [hidden = &job.hidden(), element = job.it_.element, parent = *parent](Code, GVariant* values) {
                const auto at = Values::number(values);
                if (at && *at >= 0) hidden->notePassword(element, Hidden::Place{parent, static_cast<size_t>(*at)});
              });
        }));
  }

  void takeWhatHasAPlace() {
    it_.shown = it_.properties.frame.has_value();
    askDetails();
  }

  void askDetails() {
    Properties& properties = it_.properties;
    if (detail_ == Detail::glance || (!it_.shown && detail_ != Detail::full)) return;
    if (!commonAsked_) askCommon();
    // A label of a page is a mere text only where nothing lies in it.
    const bool isLabel = it_.role == ATSPI_ROLE_LABEL && habits().isBrowser;
    if (detail_ != Detail::full || isLabel) askChildren();
    if (detail_ == Detail::contents) {
      next_ = &Job::useName;
      const bool named = properties.role == "AXStaticText" || it_.role == ATSPI_ROLE_COMBO_BOX;
      if (named || it_.role == ATSPI_ROLE_STATUS_BAR) askName();
    } else {
      next_ = &Job::nameFromElsewhere;
      askAttributes();
    }
    askValue();
  }

  void askName() {
    get(Bus::name, [](Job& job, Code, GVariant* values) { job.name_ = Values::text(values); });
  }

  void askDescription() {
    get(Bus::description, [](Job& job, Code, GVariant* values) { job.description_ = Values::text(values); });
  }

  void askCommon() {
    commonAsked_ = true;
    if (detail_ != Detail::contents) askName();
    if (detail_ == Detail::full) askDescription();
    if (detail_ != Detail::contents || habits().hiddenHasNoPlace) askFrame();
  }

  void askFrame() {
    if (std::exchange(frameAsked_, true)) return;
    ask(Bus::getExtents, g_variant_new("(u)", conversation_.coordinates(it_.element)),
        [](Job& job, Code, GVariant* values) {
          job.it_.properties.frame = Values::frame(values);
          job.it_.area = Values::area(values);
        });
  }

  void askChildren() {
    bool leaf = it_.properties.concealed || (it_.role == ATSPI_ROLE_LABEL && !habits().isBrowser);
    if (leaf) return;
    // What holds a page of another process lists no children, and has one.
    if (mayHoldPage()) {
      ask(Bus::getChildAtIndex, g_variant_new("(i)", 0), [](Job& job, Code, GVariant* values) {
        auto page = Values::element(values);
        if (page && job.it_.children.empty()) job.it_.children.push_back(std::move(*page));
      });
    }
    if (!LongList::mayBe(it_.role, habits())) return askAllChildren();
    get(Bus::childCount, [](Job& job, Code, GVariant* values) {
      const int64_t count = Values::number(values).value_or(0);
      if (count > LongList::most) {
        job.it_.unread = count;
      } else {
        job.askAllChildren();
      }
    });
  }
  void askAllChildren() {
    ask(Bus::getChildren, nullptr, [](Job& job, Code, GVariant* values) {
      if (auto all = Values::elements(values); !all.empty()) job.it_.children = std::move(all);
      job.hidden().noteChildren(job.it_.element, job.it_.children);
    });
  }

  void useName() {
    if (habits().joinsNames) name_ = saidOnce(name_);
    // GTK 3 leaves room for the shortcut behind an item's name.
    if (it_.properties.role == "AXMenuItem" || it_.properties.role == "AXMenu") name_ = Base::trimmed(name_);
    if (habits().writesNamesAsPages) name_ = withoutTags(std::move(name_));
    const bool ofClass = habits().joinsNames && (name_.starts_with("Gtk") || name_.starts_with("Adw"));
    if (ofClass) {
      it_.isPopover = isPopoverNamed(name_);
      return;
    }
    // The status bar of GTK 3 is a text, and hides what is in it.
    if (it_.role == ATSPI_ROLE_STATUS_BAR && it_.children.empty()) it_.properties.role = "AXStaticText";
    if (name_.empty() && !words_.empty()) {
      name_ = std::move(words_);
      if (it_.properties.role == "AXGroup" || it_.properties.role == "AXUnknown") it_.properties.role = "AXStaticText";
    }
    if (it_.role == ATSPI_ROLE_LABEL && habits().isBrowser && !name_.empty() && it_.children.empty()) {
      it_.properties.role = "AXStaticText";
    }
    // A pop-up button is named by what is chosen in it.
    bool chosen = it_.role == ATSPI_ROLE_COMBO_BOX && !habits().isBrowser;
    if (chosen && !it_.properties.value) {
      it_.properties.value = std::move(name_);
    } else {
      it_.properties.title = std::move(name_);
    }
  }

  void askAttributes() {
    bool worthIt = habits().isBrowser ? !isPlain(it_.properties.role) || it_.role == ATSPI_ROLE_LANDMARK
                                      : isField(it_.properties.role);
    if (!habits().hasAttributes || (!worthIt && detail_ != Detail::full)) return;
    ask(Bus::getAttributes, nullptr, [](Job& job, Code, GVariant* values) {
      auto attributes = Values::attributes(values);
      if (auto found = attributes.find("placeholder-text"); found != attributes.end()) {
        job.it_.properties.placeholder = found->second;
      }
      // The parts of a date have no text, but say what they show.
      if (auto found = attributes.find("valuetext");
          found != attributes.end() && job.it_.role == ATSPI_ROLE_SPIN_BUTTON) {
        job.it_.properties.value = found->second;
      }
      job.it_.isEye = job.it_.role == ATSPI_ROLE_TOGGLE_BUTTON && attributes["class"] == "ToggleImageButton";
      if (auto found = attributes.find("id"); found != attributes.end()) job.it_.properties.identifier = found->second;
      if (job.it_.role == ATSPI_ROLE_LANDMARK) job.it_.properties.role = landmarkName(attributes["xml-roles"]);
      if (job.it_.role == ATSPI_ROLE_HEADING && attributes.contains("level")) {
        job.it_.properties.value = attributes["level"];
      }
    });
  }

  void askValue() {
    switch (it_.role) {
      case ATSPI_ROLE_CHECK_BOX:
      case ATSPI_ROLE_RADIO_BUTTON:
      case ATSPI_ROLE_TOGGLE_BUTTON: {
        bool on = it_.states.has(ATSPI_STATE_CHECKED) || it_.states.has(ATSPI_STATE_PRESSED);
        it_.properties.value = it_.states.has(ATSPI_STATE_INDETERMINATE) ? "2" : on ? "1" : "0";
        return;
      }
      case ATSPI_ROLE_TREE_ITEM:
      case ATSPI_ROLE_TABLE_CELL:
      case ATSPI_ROLE_LIST_ITEM:
        if (it_.states.has(ATSPI_STATE_CHECKED) && habits().tellsOnlyTicks) it_.properties.value = "checked";
        break;
      case ATSPI_ROLE_SLIDER:
      case ATSPI_ROLE_PROGRESS_BAR:
      case ATSPI_ROLE_SCROLL_BAR:
        get(Bus::currentValue, [](Job& job, Code, GVariant* values) {
          if (auto number = Values::real(values)) job.it_.properties.value = Base::text(*number);
        });
        return;
      case ATSPI_ROLE_COMBO_BOX:
        if (habits().isBrowser) askChoice();
        break;
      default:
        break;
    }
    if (holdsWords()) return askWords();
    if (!isField(it_.properties.role) && !isSheetCell(it_.role, it_.states)) return;
    ask(Bus::getText, g_variant_new("(ii)", 0, habits().endOfText), [](Job& job, Code code, GVariant* values) {
      std::string text = Values::text(values);
      if (code != Code::ok || (text.empty() && job.it_.properties.value)) return;
      if (job.mayShowDots() && !text.empty()) job.askWhatShows(text);
      if (!job.habits().isBrowser || !RichText::hasMarks(text)) return job.setValue(std::move(text));
      job.askParts(std::move(text), [](Job& job, std::optional<std::string> whole) { job.setValue(std::move(whole)); });
    });
  }

  /// Whether a field that tells its text shows dots: only letters one by one come as they show.
  void askWhatShows(const std::string& text) {
    words_ = text;
    ask(Bus::getStringAtOffset, g_variant_new("(iu)", 0, ATSPI_TEXT_GRANULARITY_CHAR),
        [](Job& job, Code, GVariant* values) {
          const std::string shown = Values::text(values), text = std::exchange(job.words_, {});
          const bool isDot = oneOf(shown, {"●", "•", "✱", "✺", "*"});
          // Rows of libadwaita tell the dots.
          const bool isAllDots = shown != "*" && isDot && Base::replaced(text, shown, "").empty();
          const bool showsDots = isDot && (isAllDots || !text.starts_with(shown));
          if (showsDots) job.it_.properties.value = shown;
          if (showsDots == job.hidden().showsDots(job.it_.element)) return;
          job.hidden().noteDots(job.it_.element, showsDots);
          job.takeRole();
        });
  }

  void askWords() {
    ask(Bus::getText, g_variant_new("(ii)", 0, -1), [](Job& job, Code, GVariant* values) {
      std::string text = Values::text(values);
      const bool isOne = job.it_.role == ATSPI_ROLE_PARAGRAPH || job.it_.role == ATSPI_ROLE_HEADING;
      // What is in a larger part comes as elements of their own.
      if (RichText::withoutMarks(text).empty()) return;
      if (!isOne || !RichText::hasMarks(text)) {
        job.words_ = RichText::withoutMarks(text);
      } else {
        job.askParts(std::move(text), [](Job& job, std::optional<std::string> whole) {
          job.words_ = RichText::withoutMarks(whole.value_or(""));
        });
      }
    });
  }

  void setValue(std::optional<std::string> value) { it_.properties.value = std::move(value); }
  void askParts(std::string text, void (*take)(Job& job, std::optional<std::string> whole)) {
    open_++;
    RichText::read(conversation_, it_.element, std::move(text),
                   [job = shared_from_this(), take](std::optional<std::string> whole) {
                     take(*job, std::move(whole));
                     if (--job->open_ == 0) job->goOn();
                   });
  }

  /// In a browser the options of a pop-up button hang in a menu under it.
  void askChoice() {
    ask(Bus::getChildAtIndex, g_variant_new("(i)", 0), [](Job& job, Code, GVariant* values) {
      auto menu = Values::element(values);
      if (!menu) return;
      job.conversation_.ask(*menu, Bus::getSelectedChild, g_variant_new("(i)", 0),
                            job.part([](Job& job, Code, GVariant* values) {
                              auto option = Values::element(values);
                              if (!option) return;
                              job.conversation_.get(*option, Bus::name, job.part([](Job& job, Code, GVariant* values) {
                                job.it_.properties.value = Values::text(values);
                              }));
                            }));
    });
  }

  /// Elements without a title may have a description, or another element that names them.
  void nameFromElsewhere() {
    useName();
    if (mayNameItsPage()) {
      next_ = &Job::useWords;
      return askWords();
    }
    const Properties& properties = it_.properties;
    if (!properties.title.empty() && detail_ != Detail::full) return;
    if (it_.role == ATSPI_ROLE_TABLE_CELL && it_.children.empty() && habits().ticksAreCells) return askTick();
    if (isPlain(properties.role) && detail_ != Detail::full) return;
    next_ = &Job::labelled;
    if (detail_ != Detail::full) askDescription();
    const bool named = isField(properties.role) || oneOf(properties.role, {"AXPopUpButton", "AXSlider"}) ||
                       (habits().hidesWordsOfItems && properties.role == "AXMenuItem");
    if (!named || !properties.title.empty()) return;
    ask(Bus::getRelationSet, nullptr,
        [](Job& job, Code, GVariant* values) { job.labels_ = Values::related(values, ATSPI_RELATION_LABELLED_BY); });
  }

  /// A text that is a whole page is higher than the page's title needs.
  bool mayNameItsPage() const {
    constexpr double manyLines = 60;
    const std::optional<Rectangle>& frame = it_.properties.frame;
    return it_.role == ATSPI_ROLE_LABEL && habits().titlesLongTexts && frame && frame->height > manyLines;
  }

  void useWords() {
    if (!words_.empty()) it_.properties.title = std::move(words_);
    labelled();
  }

  /// A cell that is a box to tick is told from others by what can be done with it.
  void askTick() {
    ask(Bus::getActionName, g_variant_new("(i)", 0), [](Job& job, Code, GVariant* values) {
      if (Values::text(values) != "toggle") return;
      job.it_.properties.role = "AXCheckBox";
      job.it_.properties.value = job.it_.states.has(ATSPI_STATE_CHECKED) ? "1" : "0";
    });
  }

  void labelled() {
    if (habits().writesNamesAsPages) description_ = withoutTags(std::move(description_));
    const bool placeholder = habits().describesByHints && isField(it_.properties.role);
    (placeholder ? it_.properties.placeholder : it_.properties.description) = std::move(description_);
    if (labels_.empty()) return;
    const Conversation::Answer take =
        part([](Job& job, Code, GVariant* values) { job.it_.properties.title = Values::text(values); });
    if (habits().hidesWordsOfItems) {
      conversation_.ask(labels_.front(), Bus::getText, g_variant_new("(ii)", 0, -1), take);
    } else {
      conversation_.get(labels_.front(), Bus::name, take);
    }
  }

  Conversation& conversation_;
  const Detail detail_;
  std::function<void(Reading&)> done_;
  Reading it_;
  std::vector<Element> labels_;
  std::string name_;
  std::string description_;
  std::string words_;  ///< of an element that has no name but these
  bool statesRead_ = false;
  bool commonAsked_ = false;
  bool frameAsked_ = false;
  int open_ = 0;
  void (Job::*next_)() = nullptr;
};

}  // namespace

void read(Conversation& conversation, const Element& element, Detail detail, std::function<void(Reading&)> done) {
  std::make_shared<Job>(conversation, element, detail, std::move(done))->begin();
}

const Habits& habitsOf(Conversation& conversation, const Element& element) {
  if (!conversation.line().known(element.program(), &Line::Known::habits)) {
    askToolkit(conversation, element.program(), [](Code, GVariant*) {});
    conversation.finish();
  }
  return conversation.habits(element);
}

}  // namespace Desktop
