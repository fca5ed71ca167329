#include "plim-host/Windows/Vault/PaneView.h"

#include <QAbstractItemView>
#include <QDialog>
#include <QLineEdit>
#include <QMenu>
#include <QPainter>

#include "Base/ByKind.h"
#include "plim-host/Windows/Look/ChoiceMenu.h"
#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Questions.h"
#include "plim-host/Windows/Look/SideBySide.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

using Vault = VaultInHand;
using Kind = MacActionStyle::Kind;
using Size = MacActionStyle::Size;
constexpr int rowHeight = 44, widestPane = 720, paneMargin = 20, rowMargin = 14, segmentWidth = 96;

/// The keyboard gets there where it has texts, so that they are read out.
class ToldView : public QWidget {
 public:
  explicit ToldView(const std::vector<std::string>& texts) {
    if (!texts.empty()) readOut(*this, texts);
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    drawFocus(painter, *this, 8);
  }
};

/// Asks for the name of a new group.
void askName(QWidget* over, const Vault& vault, const std::function<void(const std::string&)>& named) {
  auto* dialog = new QDialog(over->window());
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setWindowModality(Qt::WindowModal);
  dialog->setWindowTitle(over->window()->windowTitle());
  auto* content = column(dialog, 24, 12);
  content->setSizeConstraint(QLayout::SetFixedSize);
  content->addWidget(label(vault->text("새 모음"), {.pixels = 15, .weight = QFont::DemiBold}));
  auto* name = new QLineEdit;
  name->setAccessibleName(toQt(vault->text("이름")));
  name->setPlaceholderText(name->accessibleName());
  name->setFixedWidth(300);
  content->addWidget(name);
  addButtons(
      *content, vault->text("옮기기"), [dialog] { dialog->accept(); }, vault->text("취소"),
      [dialog] { dialog->reject(); });
  QObject::connect(dialog, &QDialog::accepted, dialog, [name, named] { named(name->text().toStdString()); });
  dialog->show();
  name->setFocus();
}

/// A name with a quiet line below it.
QWidget* named(const std::string& title, const std::string& about) {
  auto* both = new QWidget;
  auto* lines = column(both, 0, 1);
  lines->addWidget(wrapped(title));
  if (!about.empty()) lines->addWidget(wrapped(about, {.pixels = 11, .color = Shade::secondary}));
  return both;
}

void askFirst(QWidget* over, const Vault& vault, const VaultCommand::Question& question, std::function<void()> agreed) {
  ask(over->window(), {.text = question.text, .yes = question.yes, .no = vault->text("취소"), .dangerous = true},
      std::move(agreed));
}

/// Does what was picked, once the person agreed or typed a name where it asks for that.
void carryOut(QWidget* over, const Vault& vault, const VaultCommand& command) {
  if (command.named) {
    return askName(over, vault,
                   [vault, named = command.named](const std::string& name) { named(name, vault.reply()); });
  }
  const auto run = [vault, run = command.run] { run(vault.reply()); };
  command.question ? askFirst(over, vault, *command.question, run) : run();
}

/// Makes the rows of one section.
class RowMaker {
 public:
  RowMaker(const Vault& vault, QHBoxLayout& line) : vault_(vault), line_(line) {}

  void operator()(const VaultPane::Fact& fact) const {
    line_.addWidget(wrapped(fact.label), 1);
    if (!fact.value.empty()) {
      QLabel* value = wrapped(fact.value, {.color = Shade::secondary});
      value->setAlignment(Qt::AlignRight | Qt::AlignVCenter);
      line_.addWidget(value, 2);
    }
    if (fact.button) addButton(*fact.button, fact.label);
  }

  void operator()(const VaultPane::Remark& remark) const {
    line_.addWidget(wrapped(remark.text, {.color = Shade::secondary}));
  }

  void operator()(const VaultPane::Entry& entry) const {
    line_.addWidget(wrapped(entry.name), 1);
    auto* remove = new SymbolButton("circle-minus", entry.remove.title);
    connect(*remove, entry.remove);
    line_.addWidget(remove);
  }

  void operator()(const VaultPane::Switch& row) const {
    line_.addWidget(named(row.label, row.details), 1);
    auto* control = new Switch(row.label, row.on, [row, vault = vault_, over = line_.parentWidget()](bool on) {
      const auto flip = [=] { row.flip(on, vault.reply()); };
      on&& row.question ? askFirst(over, vault, *row.question, flip) : flip();
    });
    control->setObjectName(toQt(row.label));
    line_.addWidget(control);
  }

  void operator()(const VaultPane::Picker& row) const {
    auto* both = new SideBySide(12);
    both->addWidget(wrapped(row.label));
    const auto pick = [vault = vault_, pick = row.pick](int place) { pick(size_t(place), vault.reply()); };
    both->addWidget(row.isMenu ? box(row, pick) : segments(row, pick));
    line_.addLayout(both, 1);
  }

  void operator()(const VaultPane::Menu& menu) const {
    line_.addWidget(menuButton(vault_, menu));
    line_.addStretch();
  }

  void operator()(const VaultCommand& command) const {
    addButton(command, "");
    line_.addStretch();
  }

 private:
  /// The keyboard finds a control again by its object's name when the pane is drawn anew.
  void addButton(const VaultCommand& command, const std::string& about) const {
    auto* button = new MacActionStyle(command.title, Kind::secondary, Size::small);
    button->setObjectName(toQt(command.title + " " + about));
    connect(*button, command);
    line_.addWidget(button);
  }
  void connect(QPushButton& button, const VaultCommand& command) const {
    QObject::connect(&button, &QPushButton::clicked, &button,
                     [button = &button, vault = vault_, command] { carryOut(button, vault, command); });
  }

  using Pick = std::function<void(int)>;
  static QWidget* segments(const VaultPane::Picker& row, const Pick& pick) {
    auto* control = new Segments(row.label, row.choices, int(row.chosen), pick);
    control->setMinimumWidth(segmentWidth * int(row.choices.size()));
    return control;
  }
  static QWidget* box(const VaultPane::Picker& row, const Pick& pick) {
    auto* box = new ChoiceMenu(row.label);
    box->setObjectName(toQt(row.label));
    for (const std::string& each : row.choices) box->addItem(toQt(each));
    const int chosen = int(row.chosen);
    box->setCurrentIndex(chosen);
    box->setMinimumWidth(200);
    box->setMaximumWidth(320);
    // It shows what is so, until the host tells that it changed.
    QObject::connect(box, &QComboBox::activated, box, [box, chosen, pick](int place) {
      box->setCurrentIndex(chosen);
      if (place != chosen) pick(place);
    });
    return box;
  }

  const Vault& vault_;
  QHBoxLayout& line_;
};

/// What the row is about; empty where its control says that.
std::string labelOf(const VaultPane::Row& row) {
  return std::visit(Base::ByKind{[](const VaultPane::Entry& it) { return it.name; },
                                 [](const Base::OneOf<VaultPane::Remark, VaultPane::Menu, VaultCommand> auto&) {
                                   return std::string();
                                 },
                                 [](const auto& it) { return it.label; }},
                    row);
}

/// What a row without a control says of the item.
std::vector<std::string> toldBy(const VaultPane::Row& row, const std::string& item) {
  if (const auto* remark = std::get_if<VaultPane::Remark>(&row)) return {item, remark->text};
  const auto* fact = std::get_if<VaultPane::Fact>(&row);
  if (!fact || fact->button) return {};
  return {item, fact->label, fact->value};
}

QWidget* sectionView(const Vault& vault, const std::string& title, const VaultPane::Section& section) {
  auto* view = new QWidget;
  auto* content = column(view, 0, 6);
  if (!section.title.empty()) {
    content->addWidget(wrapped(section.title, {.color = Shade::secondary, .weight = QFont::DemiBold}));
  }
  auto* card = new Card;
  auto* rows = column(card, 0, 0);
  for (const VaultPane::Row& each : section.rows) {
    if (rows->count() > 0) rows->addWidget(separator());
    auto* line = new ToldView(toldBy(each, title));
    line->setObjectName(line->accessibleName());
    line->setMinimumHeight(rowHeight);
    auto* inside = new QHBoxLayout(line);
    inside->setContentsMargins(rowMargin, 6, rowMargin, 6);
    inside->setSpacing(12);
    std::visit(RowMaker(vault, *inside), each);
    nameControls(*line, {title, section.title, labelOf(each)}, section.foot);
    rows->addWidget(line);
  }
  content->addWidget(card);
  if (!section.foot.empty()) content->addWidget(wrapped(section.foot, {.pixels = 11, .color = Shade::secondary}));
  return view;
}

QWidget* paneView(const Vault& vault, const VaultPane& pane) {
  auto* view = new QWidget;
  auto* content = column(view, paneMargin, 18);
  content->addWidget(wrapped(pane.title, {.pixels = 20, .weight = QFont::Bold}));
  for (const VaultPane::Section& each : pane.sections) content->addWidget(sectionView(vault, pane.title, each));
  content->addStretch();
  view->setMaximumWidth(widestPane);
  return new ScrollPage(view);
}

QWidget* manyView(const Vault& vault, const VaultBrowser::Many& many) {
  auto* view = new QWidget;
  auto* content = column(view, 24, 12);
  content->addStretch();
  content->addWidget(label(many.title, {.pixels = 20, .weight = QFont::Bold}), 0, Qt::AlignHCenter);
  QLabel* said = wrapped(many.said, {.color = Shade::secondary});
  said->setAlignment(Qt::AlignHCenter);
  content->addWidget(said);
  content->addWidget(menuButton(vault, many.move), 0, Qt::AlignHCenter);
  content->addStretch();
  return view;
}

}  // namespace

namespace {

void fillMenu(QMenu* menu, QWidget* over, const Vault& vault, const VaultMenu& entries) {
  for (const VaultCommand& each : entries) {
    if (each.title.empty()) {
      menu->addSeparator();
      continue;
    }
    const QString title = toQt(each.title).replace('&', "&&");
    if (!each.entries.empty()) {
      fillMenu(menu->addMenu(title), over, vault, each.entries);
      continue;
    }
    QAction* action = menu->addAction(title);
    QObject::connect(action, &QAction::triggered, over, [over, vault, each] { carryOut(over, vault, each); });
  }
}

}  // namespace

QMenu* menuOf(QWidget* over, const Vault& vault, const VaultMenu& entries) {
  auto* menu = new QMenu(over);
  menu->setAttribute(Qt::WA_DeleteOnClose);
  fillMenu(menu, over, vault, entries);
  return menu;
}

QPushButton* menuButton(const Vault& vault, const VaultPane::Menu& menu) {
  auto* button = new MacActionStyle(menu.title, Kind::secondary, Size::small);
  button->setObjectName(toQt(menu.title));
  button->setEnabled(!menu.entries.empty());
  QObject::connect(button, &QPushButton::clicked, button, [button, vault, entries = menu.entries] {
    menuOf(button, vault, entries)->popup(button->mapToGlobal(QPoint(0, button->height() + 2)));
  });
  return button;
}

QWidget* noticeView(const VaultBrowser::Notice& notice) {
  auto* view = new ToldView({notice.title, notice.details});
  auto* content = column(view, 24, 8);
  content->addStretch();
  auto* picture = new QLabel;
  picture->setPixmap(symbol(notice.symbol, 36, Shade::tertiary));
  content->addWidget(picture, 0, Qt::AlignHCenter);
  for (QLabel* each : {wrapped(notice.title, {.pixels = 17, .weight = QFont::Bold}),
                       wrapped(notice.details, {.color = Shade::secondary})}) {
    each->setAlignment(Qt::AlignHCenter);
    content->addWidget(each);
  }
  content->addStretch();
  return view;
}

QWidget* detailView(const Vault& vault, const VaultBrowser::Detail& detail) {
  if (auto* pane = std::get_if<VaultPane>(&detail)) return paneView(vault, *pane);
  if (auto* many = std::get_if<VaultBrowser::Many>(&detail)) return manyView(vault, *many);
  return noticeView(std::get<VaultBrowser::Notice>(detail));
}

}  // namespace plim_host
