#include "plim-host/Windows/Settings/SettingsPage.h"

#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

using PlimProtocol::HostOption;

constexpr int sideMargin = 32;
constexpr int widest = 680;

QWidget* noteCard(const std::string& note) {
  auto* card = new Card(Shade::raised, 10);
  QHBoxLayout* line = row(card, 12, 8);
  auto* mark = new QLabel;
  mark->setPixmap(symbol("info", 16, Shade::text));
  line->addWidget(mark, 0, Qt::AlignTop);
  line->addWidget(wrapped(note), 1);
  card->setAccessibleName(toQt(note));
  readWhenShown(*card);
  return card;
}

}  // namespace

SettingsPage::SettingsPage(OptionRows& rows)
    : rows_(rows), all_(column(this, 0, 0)), list_(new LongList({sideMargin, 0, sideMargin, 32}, widest)) {
  all_->addWidget(list_, 1);
}

void SettingsPage::draw(const SettingsModel& model) {
  const std::optional<std::string> title = model.shown();
  drawHead(model, title.value_or(""));
  if (title != title_) drawn_.clear();
  list_->hold(items(std::make_shared<const Sections>(title ? model.sections(*title) : Sections())));
  if (title != title_) list_->toTop();
  title_ = title;
}

void SettingsPage::drawHead(const SettingsModel& model, const std::string& title) {
  const std::string about = title.empty() ? "" : model.about(title, rows_.lang);
  const std::string note = model.state->options.note.value_or("");
  const std::string said = title + "\n" + about + "\n" + note;
  if (head_ && said == headSaid_) return;
  headSaid_ = said;
  delete head_;
  head_ = new QWidget;
  head_->setMaximumWidth(widest);
  auto* lines = new QVBoxLayout(head_);
  lines->setContentsMargins(sideMargin, 28, sideMargin, 16);
  lines->setSpacing(4);
  if (title.empty()) {
    lines->addWidget(wrapped(say(PlimWords::phrase("Mac의 설정을 읽는 중…"), rows_.lang), {.color = Shade::secondary}));
  } else {
    lines->addWidget(wrapped(title, {.pixels = 22, .weight = QFont::Bold}));
    if (!about.empty()) lines->addWidget(wrapped(about, {.color = Shade::secondary}));
  }
  if (!note.empty()) {
    lines->addSpacing(12);
    lines->addWidget(noteCard(note));
  }
  all_->insertWidget(0, head_);
}

std::vector<LongList::Item> SettingsPage::items(std::shared_ptr<const Sections> sections) {
  std::vector<LongList::Item> items;
  std::unordered_map<std::string_view, Drawn> drawn;
  for (const PlimProtocol::OptionSection& section : *sections) {
    int above = items.empty() ? 0 : 24;
    if (section.title) {
      items.push_back({.key = "section " + *section.title,
                       .changed = false,
                       .above = above,
                       .height = 20,
                       .make = [title = *section.title] {
                         return label(title, {.color = Shade::secondary, .weight = QFont::DemiBold});
                       }});
      above = 8;
    }
    for (const HostOption& option : section.rows) {
      const RowPlace place{&option == &section.rows.front(), &option == &section.rows.back(),
                           section.title.value_or("")};
      const auto before = drawn_.find(option.id);
      const bool same = before != drawn_.end() && before->second.place == place && *before->second.option == option;
      drawn.try_emplace(option.id, Drawn{&option, place});
      items.push_back(
          {.key = option.id, .changed = !same, .above = place.first ? above : 0, .make = [this, place, &option] {
             return optionRow(option, place, rows_);
           }});
    }
  }
  drawn_ = std::move(drawn);
  sections_ = std::move(sections);
  return items;
}

}  // namespace plim_host
