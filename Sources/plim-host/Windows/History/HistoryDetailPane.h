#pragma once

#include <QLabel>
#include <memory>
#include <set>

#include "PlimProtocol/History/HistoryView.h"
#include "plim-host/Windows/Look/LongList.h"

namespace plim_host {

/// One entry of the history with all that is known of it.
class HistoryDetailPane : public QWidget {
 public:
  HistoryDetailPane(PlimWords::Lang lang, std::function<void()> back);

  void draw(const PlimProtocol::HistoryDetail& detail);
  /// Nothing is opened, or it is not there yet.
  void clear(bool opened);

 protected:
  void focusInEvent(QFocusEvent*) override;

 private:
  void draw();
  void addSteps(std::vector<LongList::Item>& items);
  LongList::Item backItem() const;
  void fold(const std::string& step);

  const PlimWords::Lang lang_;
  const std::function<void()> back_;
  LongList* const list_;
  QLabel* const empty_;  ///< in place of the list while nothing is opened
  std::shared_ptr<const PlimProtocol::HistoryDetail> detail_;
  std::set<std::string> unfolded_;  ///< steps whose repetitions are listed, by their places
};

}  // namespace plim_host
