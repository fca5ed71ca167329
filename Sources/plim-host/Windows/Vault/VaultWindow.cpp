#include "plim-host/Windows/Vault/VaultWindow.h"

#include <QDropEvent>
#include <QMenu>
#include <QMimeData>
#include <QScrollBar>
#include <QSplitter>
#include <QStackedWidget>
#include <QTimer>

#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/SearchField.h"
#include "plim-host/Windows/Look/Spinner.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Texts.h"
#include "plim-host/Windows/Vault/PaneView.h"
#include "plim-host/Windows/Vault/RowTree.h"

namespace plim_host {
namespace {

constexpr QSize windowSize(1200, 760), leastSize(764, 400);
constexpr int leastShelves = 168, leastList = 240;
constexpr int whileMenuIsOpen = 100;  // ms until a look whether it still is

void clear(QLayout& layout) {
  while (QLayoutItem* item = layout.takeAt(0)) {
    if (item->widget()) item->widget()->deleteLater();
    delete item;
  }
}

/// Puts a widget in place of the one that is shown.
void replace(QStackedWidget& pages, QWidget* with) {
  QWidget* before = pages.currentWidget();
  pages.addWidget(with);
  pages.setCurrentWidget(with);
  if (!before) return;
  pages.removeWidget(before);
  before->deleteLater();
}

void limit(QWidget& column, int least, int widest) {
  column.setMinimumWidth(least);
  column.setMaximumWidth(widest);
}

}  // namespace

VaultWindow::VaultWindow(std::shared_ptr<const VaultBrowser> vault, std::function<void()> wanted)
    : vault_(std::move(vault)), wanted_(std::move(wanted)) {
  hideFromPictures(*this);
  setWindowTitle(toQt(vault_->text("plim 금고")));
  setMinimumSize(leastSize);
  placeInMiddle(*this, windowSize);
  auto* columns = new QSplitter;
  columns->setChildrenCollapsible(false);
  columns->setHandleWidth(1);
  columns->addWidget(shelvesColumn());
  columns->addWidget(listColumn());
  columns->addWidget(detailColumn());
  detail_->setMinimumWidth(leastSize.width() - leastShelves - leastList - 2);
  columns->setSizes({232, 360, 608});
  columns->setStretchFactor(2, 1);
  column(this, 0, 0)->addWidget(new WidePage(columns));
  turn(vault_);
  list_->setFocus();
}

QWidget* VaultWindow::detailColumn() {
  auto* side = new QWidget;
  auto* content = column(side, 0, 0);
  problem_ = wrapped("", {.color = Shade::amber});
  problem_->setContentsMargins(20, 16, 20, 0);
  readWhenShown(*problem_);
  problem_->hide();
  content->addWidget(problem_);
  content->addWidget(detail_ = new QStackedWidget, 1);
  return side;
}

/// What became of something that was picked here is said here, as long as the person looks at the same.
VaultInHand VaultWindow::inHand() {
  return {vault_, [this] {
            problem_->hide();
            return hear(this, [this, about = chosen()](const Outcome& outcome) {
              if (outcome.said.empty() || about != chosen()) return;
              problem_->setText(toQt(outcome.said));
              problem_->show();
            });
          }};
}

QWidget* VaultWindow::shelvesColumn() {
  auto* side = new QWidget;
  limit(*side, leastShelves, 300);
  shelves_ = new RowTree(vault_->text("보기별"));
  shelves_->setAcceptDrops(true);
  shelves_->viewport()->installEventFilter(this);
  connect(shelves_, &QTreeWidget::currentItemChanged, this, [this](QTreeWidgetItem* item) {
    if (!isFilling_ && item) pick(picks_.at(size_t(std::stoul(RowTree::idOf(item)))));
  });
  column(side, 10, 0)->addWidget(shelves_);
  return side;
}

QWidget* VaultWindow::listColumn() {
  auto* side = new QWidget;
  limit(*side, leastList, 480);
  auto* content = column(side, 10, 8);
  search_ = new SearchField(vault_->text("찾기"));
  connect(search_, &QLineEdit::textChanged, this, &VaultWindow::fillList);
  connect(search_, &QLineEdit::returnPressed, this, [this] { list_->chooseFirst(); });
  content->addWidget(search_);
  content->addLayout(offers_ = new QVBoxLayout);

  listPages_ = new QStackedWidget;
  list_ = new RowTree(vault_->text("항목"));
  list_->setContextMenuPolicy(Qt::CustomContextMenu);
  list_->setRootIsDecorated(false);
  connect(list_, &QTreeWidget::itemSelectionChanged, this, &VaultWindow::choose);
  connect(list_, &QTreeWidget::customContextMenuRequested, this, &VaultWindow::openMenu);
  connect(list_, &QTreeWidget::itemClicked, this, [](QTreeWidgetItem* item) {
    if (item->childCount() > 0) item->setExpanded(!item->isExpanded());
  });
  connect(list_, &QTreeWidget::itemExpanded, this, [this](auto* item) { open_.insert(RowTree::idOf(item)); });
  connect(list_, &QTreeWidget::itemCollapsed, this, [this](auto* item) { open_.erase(RowTree::idOf(item)); });
  listPages_->addWidget(list_);
  content->addWidget(listPages_, 1);
  content->addLayout(bar_ = new QVBoxLayout);
  return side;
}

void VaultWindow::turn(std::shared_ptr<const VaultBrowser> vault) {
  vault_ = std::move(vault);
  // What is open would go with the control that it belongs to.
  if (QApplication::activePopupWidget()) {
    return QTimer::singleShot(whileMenuIsOpen, this, [this] { turn(vault_); });
  }
  fillShelves();
  fillList();
  fillDetail();
}

void VaultWindow::fillShelves() {
  isFilling_ = true;
  const int scrolled = shelves_->verticalScrollBar()->value();
  shelves_->clear();
  picks_.clear();
  for (const VaultBrowser::Shelves& section : vault_->shelves()) {
    shelves_->addHeader(section.title);
    for (const VaultBrowser::Shelf& each : section.rows) {
      auto* row =
          shelves_->addRow(std::to_string(picks_.size()), {each.symbol, each.title, "", std::to_string(each.count)});
      row->setFlags(row->flags() & ~Qt::ItemIsDragEnabled);
      if (each.pick == pick_) shelves_->setCurrentItem(row);
      picks_.push_back(each.pick);
    }
  }
  shelves_->verticalScrollBar()->setValue(scrolled);
  isFilling_ = false;
}

void VaultWindow::pick(const ShelfPick& pick) {
  if (pick == pick_) return;
  pick_ = pick;
  problem_->hide();
  chosenItems_.clear();
  list_->verticalScrollBar()->setValue(0);
  fillList();
  fillDetail();
}

void VaultWindow::fillList() {
  isFilling_ = true;
  const VaultBrowser::List list = vault_->list(pick_, search_->text().toStdString());
  const int scrolled = list_->verticalScrollBar()->value();
  const std::string current = list_->currentItem() ? RowTree::idOf(list_->currentItem()) : "";
  list_->setUpdatesEnabled(false);
  list_->clear();
  list_->setSelectionMode(pick_.isKeys() ? QAbstractItemView::SingleSelection : QAbstractItemView::ExtendedSelection);
  list_->setDragEnabled(!pick_.isKeys());
  std::vector<QTreeWidgetItem*> selected;
  QTreeWidgetItem* atKeyboard = nullptr;
  auto add = [&](const VaultBrowser::Item& item, QTreeWidgetItem* below) {
    QTreeWidgetItem* row = list_->addRow(item.id, {item.symbol, item.title, item.about}, below);
    if (chosen().contains(item.id)) selected.push_back(row);
    if (item.id == current) atKeyboard = row;
  };
  for (const VaultBrowser::Section& section : list.sections) {
    if (!section.title.empty()) list_->addHeader(section.title);
    for (const VaultBrowser::Row& row : section.rows) {
      if (row.start.empty()) {
        add(row.items.front(), nullptr);
        continue;
      }
      const std::string id = section.title + "/" + row.start;
      QTreeWidgetItem* fold = list_->addFold(id, {"chevron-right", row.start, "", std::to_string(row.items.size())});
      if (id == current) atKeyboard = fold;
      for (const VaultBrowser::Item& each : row.items) add(each, fold);
      fold->setExpanded(open_.contains(id));
    }
  }
  if (atKeyboard) list_->setCurrentItem(atKeyboard, 0, QItemSelectionModel::NoUpdate);
  for (QTreeWidgetItem* each : selected) each->setSelected(true);
  list_->setUpdatesEnabled(true);
  list_->verticalScrollBar()->setValue(scrolled);

  if (listPages_->count() > 1) {
    QWidget* before = listPages_->widget(1);
    listPages_->removeWidget(before);
    before->deleteLater();
  }
  if (list.isReading) {
    auto* waiting = new QWidget;
    column(waiting, 0, 0)->addWidget(new Spinner, 0, Qt::AlignCenter);
    listPages_->setCurrentIndex(listPages_->addWidget(waiting));
  }
  if (list.notice) {
    const bool hadKeys = list_->hasFocus();
    QWidget* notice = noticeView(*list.notice);
    listPages_->setCurrentIndex(listPages_->addWidget(notice));
    if (hadKeys) notice->setFocus();
  }
  fillOffers(list);
  fillBar();
  isFilling_ = false;
}

void VaultWindow::fillOffers(const VaultBrowser::List& list) {
  clear(*offers_);
  if (list.offers.empty()) return;
  offers_->addWidget(label(list.offer, {.pixels = 11, .color = Shade::secondary, .weight = QFont::DemiBold}));
  auto* card = new Card;
  auto* rows = column(card, 0, 0);
  for (const VaultBrowser::Offer& each : list.offers) {
    if (rows->count() > 0) rows->addWidget(separator());
    auto* line = new QWidget;
    auto* inside = row(line, 10, 10);
    auto* texts = new QVBoxLayout;
    texts->setSpacing(1);
    texts->addWidget(new ShortenedLabel(each.title, {.weight = QFont::DemiBold}, Qt::ElideRight));
    texts->addWidget(new ShortenedLabel(each.items, {.pixels = 11, .color = Shade::secondary}, Qt::ElideRight));
    inside->addLayout(texts, 1);
    auto* take = new MacActionStyle(each.take.title, MacActionStyle::Kind::secondary, MacActionStyle::Size::small,
                                    [hand = inHand(), run = each.take.run] { run(hand.reply()); });
    inside->addWidget(take);
    nameControls(*line, {each.title}, each.items);
    rows->addWidget(line);
  }
  auto* page = new ScrollPage(card);
  page->setFixedHeight(std::min(card->sizeHint().height(), 220));
  offers_->addWidget(page);
}

void VaultWindow::choose() {
  if (isFilling_) return;
  std::set<std::string> now = list_->selected();
  if (now == chosen()) return;
  chosen() = std::move(now);
  problem_->hide();
  fillBar();
  fillDetail();
}

void VaultWindow::fillBar() {
  clear(*bar_);
  if (pick_.isKeys() || chosenItems_.size() < 2) return;
  const VaultBrowser::Many many = vault_->bar(chosenItems_);
  auto* card = new Card;
  auto* line = row(card, 10, 10);
  line->addWidget(label(many.title, {.weight = QFont::DemiBold}));
  line->addStretch();
  line->addWidget(menuButton(inHand(), many.move));
  bar_->addWidget(card);
}

void VaultWindow::fillDetail() {
  const QWidget* focused = focusWidget();  // also while a question lies over the window
  const QString name = focused && detail_->isAncestorOf(focused) ? focused->objectName() : QString();
  const auto* before = qobject_cast<QScrollArea*>(detail_->currentWidget());
  const int scrolled = before ? before->verticalScrollBar()->value() : 0;
  const QString title = detail_->accessibleName();
  QWidget* now = detailView(inHand(), vault_->detail(pick_, chosen()));
  detail_->setAccessibleName(toQt(chosen().size() == 1 ? *chosen().begin() : ""));
  if (!name.isEmpty()) setFocus();  // or the keyboard would go to whatever comes next
  replace(*detail_, now);
  const bool isSame = title == detail_->accessibleName();
  if (auto* page = isSame ? qobject_cast<QScrollArea*>(now) : nullptr) {
    page->widget()->adjustSize();
    page->verticalScrollBar()->setValue(scrolled);
  }
  if (name.isEmpty()) return;
  QWidget* again = isSame ? now->findChild<QWidget*>(name) : nullptr;
  (again ? again : listPages_->currentWidget())->setFocus();  // it is gone after "Delete…"
}

void VaultWindow::openMenu(const QPoint& at) {
  const QTreeWidgetItem* item = list_->itemAt(at);
  if (!item || pick_.isKeys() || !(item->flags() & Qt::ItemIsSelectable)) return;
  // Of all that is selected, or of the one beneath the pointer.
  const std::string id = RowTree::idOf(item);
  const std::set<std::string> names = chosenItems_.contains(id) ? chosenItems_ : std::set{id};
  menuOf(list_, inHand(), vault_->menu(names))->popup(list_->viewport()->mapToGlobal(at));
}

void VaultWindow::changeEvent(QEvent* event) {
  QWidget::changeEvent(event);
  if (event->type() == QEvent::ActivationChange && isActiveWindow()) wanted_();
}

/// Items are dropped onto the collections.
bool VaultWindow::eventFilter(QObject* watched, QEvent* event) {
  const bool isDrag = event->type() == QEvent::DragEnter || event->type() == QEvent::DragMove;
  if (!isDrag && event->type() != QEvent::Drop) return QWidget::eventFilter(watched, event);
  auto* drop = static_cast<QDropEvent*>(event);
  const QTreeWidgetItem* item = shelves_->itemAt(drop->position().toPoint());
  const std::string id = item ? RowTree::idOf(item) : "";
  const bool takes = !id.empty() && drop->mimeData()->hasText() &&
                     std::holds_alternative<ShelfPick::Shelf>(picks_.at(std::stoul(id)).value);
  const std::string names = drop->mimeData()->text().toStdString();
  const bool isTaken = event->type() == QEvent::DragEnter ||
                       (takes && (isDrag || vault_->drop(names, picks_.at(std::stoul(id)), inHand().reply())));
  if (isTaken) {
    drop->setDropAction(Qt::CopyAction);
    drop->accept();
  } else {
    drop->ignore();
  }
  return true;
}

}  // namespace plim_host
