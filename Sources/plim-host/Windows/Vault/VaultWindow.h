#pragma once

#include <QWidget>

#include "plim-host/Windows/Vault/PaneView.h"

class QLabel;
class QLineEdit;
class QSplitter;
class QStackedWidget;
class QVBoxLayout;

namespace plim_host {

class RowTree;

/// The vault in three columns: where to look, what is there, and the chosen item or key. Made once; closing hides it.
class VaultWindow : public QWidget {
 public:
  VaultWindow(std::shared_ptr<const VaultBrowser> vault, std::function<void()> wanted);
  void turn(std::shared_ptr<const VaultBrowser> vault);

 private:
  QWidget* shelvesColumn();
  QWidget* listColumn();
  QWidget* detailColumn();
  VaultInHand inHand();

  void fillShelves();
  void fillList();
  void fillOffers(const VaultBrowser::List& list);
  void fillDetail();
  void fillBar();
  void pick(const ShelfPick& pick);
  void choose();
  void openMenu(const QPoint& at);
  std::set<std::string>& chosen() { return pick_.isKeys() ? chosenKey_ : chosenItems_; }

  void changeEvent(QEvent* event) override;
  bool eventFilter(QObject* watched, QEvent* event) override;

  std::shared_ptr<const VaultBrowser> vault_;
  const std::function<void()> wanted_;

  ShelfPick pick_;
  std::set<std::string> chosenItems_, chosenKey_, open_;  // ids; the last of folds
  bool isFilling_ = false;
  std::vector<ShelfPick> picks_;  // of the shelves' rows

  RowTree *shelves_ = nullptr, *list_ = nullptr;
  QLineEdit* search_ = nullptr;
  QVBoxLayout *offers_ = nullptr, *bar_ = nullptr;
  QStackedWidget *listPages_ = nullptr, *detail_ = nullptr;
  QLabel* problem_ = nullptr;  ///< what the host said to the last thing that was picked
};

}  // namespace plim_host
