#pragma once

#include <QWidget>

#include "PlimProtocol/History/HistoryDays.h"

namespace plim_host {

/// Who or what an entry is about: the first letter of an agent with the door that it came through, or a picture.
class HistoryBadge : public QWidget {
 public:
  HistoryBadge(const PlimProtocol::HistoryEntry& entry, int side);

 protected:
  void paintEvent(QPaintEvent*) override;

 private:
  const int side_;
  const std::string drawing_, initial_, door_;
};

/// How something went.
QWidget* historyMark(const PlimProtocol::HistoryMark& mark);

/// A card that asked the person, and its answer.
QWidget* historyCardBox(const PlimProtocol::HistoryCard& card);

/// Its picture, in its colour.
QWidget* markPicture(const PlimProtocol::HistoryMark& mark, int side);

}  // namespace plim_host
