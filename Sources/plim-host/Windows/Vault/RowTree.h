#pragma once

#include <QTreeWidget>
#include <set>
#include <string>

namespace plim_host {

/// A list that paints its rows itself: a symbol, a title with a line below it, and a text at the end. It stays quick
/// with thousands of them.
class RowTree : public QTreeWidget {
 public:
  struct Look {
    std::string symbol = {};
    std::string title = {};
    std::string about = {};
    std::string end = {};
  };

  /// `name` is what a reader of the screen calls it.
  explicit RowTree(const std::string& name);

  QTreeWidgetItem* addHeader(const std::string& title);
  /// Opens onto the rows that are added below it.
  QTreeWidgetItem* addFold(const std::string& id, const Look& look);
  /// With an id it can be selected.
  QTreeWidgetItem* addRow(const std::string& id, const Look& look, QTreeWidgetItem* below = nullptr);

  /// Goes to the first row that can be selected.
  void chooseFirst();

  static std::string idOf(const QTreeWidgetItem* item);
  std::set<std::string> selected() const;

 protected:
  void keyPressEvent(QKeyEvent* event) override;
  /// The row where the keyboard is gets read out, too.
  void focusInEvent(QFocusEvent* event) override;
  /// A name or several, one a line.
  QMimeData* mimeData(const QList<QTreeWidgetItem*>& items) const override;
  void startDrag(Qt::DropActions) override;
};

}  // namespace plim_host
