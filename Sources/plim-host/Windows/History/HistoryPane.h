#pragma once

#include <QLineEdit>
#include <memory>
#include <unordered_map>

#include "PlimProtocol/History/HistoryDays.h"
#include "PlimProtocol/History/HistoryView.h"
#include "plim-host/Windows/Look/LongList.h"

class QHBoxLayout;

namespace plim_host {

class HistoryChip;
class HistoryDetailPane;

/// What agents did and what was asked, as a list with one entry opened beside it, or in its place where there is little
/// room. It asks the host for what it shows.
class HistoryPane : public QWidget {
 public:
  using Ask = std::function<void(const PlimProtocol::HistoryAsk&)>;
  HistoryPane(PlimWords::Lang lang, Ask ask);
  ~HistoryPane() override;

  void draw(const std::optional<PlimProtocol::HistoryView>& view);

 protected:
  void resizeEvent(QResizeEvent*) override;

 private:
  using Days = std::vector<PlimProtocol::HistoryDay>;

  QWidget* listColumn();
  void ask();
  void choose(std::optional<PlimProtocol::HistoryFilter> filter);
  void open(std::optional<std::string> entry);
  void draw();
  std::vector<LongList::Item> items();
  LongList::Item textItem(const std::string& text, int above) const;
  LongList::Item waitingItem(const std::string& said);
  void arrange();

  const PlimWords::Lang lang_;
  const Ask ask_;
  std::optional<PlimProtocol::HistoryView> view_;
  std::optional<PlimProtocol::HistoryFilter> filter_;
  std::optional<std::string> open_;

  struct Chip {
    HistoryChip* button;
    std::optional<PlimProtocol::HistoryFilter> filter;  ///< missing for all
  };

  QLineEdit* const query_;
  std::vector<Chip> chips_;
  LongList* const list_;
  QWidget* const column_;
  QWidget* const line_;
  HistoryDetailPane* const detail_;

  std::shared_ptr<const Days> days_;
  struct Drawn {
    const PlimProtocol::HistoryEntry* entry;  ///< in `days_`
    bool picked;
  };
  std::unordered_map<std::string_view, Drawn> drawn_;
};

}  // namespace plim_host
