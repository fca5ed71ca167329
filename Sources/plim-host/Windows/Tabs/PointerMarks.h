#pragma once

#include <QBasicTimer>
#include <QElapsedTimer>
#include <QObject>
#include <QRectF>
#include <optional>
#include <vector>

#include "PlimProtocol/Messages/PointerShow.h"

class QPainter;

namespace plim_host {

/// What an agent's pointer does, as marks over a picture: an arrow that glides, rings of clicks, the direction of the
/// wheel and how many keys were pressed.
class PointerMarks : public QObject {
 public:
  /// `changed`: they are to be drawn anew.
  explicit PointerMarks(std::function<void()> changed) : changed_(std::move(changed)) { clock_.start(); }

  /// In place of the step that is still shown.
  void play(const PlimProtocol::BrowserPointer& step);
  /// Nothing is shown until the next step.
  void clear();
  void draw(QPainter& painter, const QRectF& over) const;

 protected:
  void timerEvent(QTimerEvent* event) override;

 private:
  struct Glide {
    PlimProtocol::PointerShow::Point from, to;
    double began = 0, over = 0;
  };

  double now() const { return double(clock_.elapsed()) / 1000; }
  bool moves() const;
  PlimProtocol::PointerShow::Point arrow() const;
  /// Goes on until something takes time.
  void proceed();
  double begin(const PlimProtocol::PointerShow::Beat& beat);  ///< gives the seconds until the next
  void drawRings(QPainter& painter, QPointF at) const;
  void drawArrow(QPainter& painter, QPointF at) const;
  void drawKeys(QPainter& painter, QPointF corner) const;

  const std::function<void()> changed_;
  QElapsedTimer clock_;
  QBasicTimer frames_, next_;
  std::vector<PlimProtocol::PointerShow::Beat> beats_;
  size_t played_ = 0;
  std::optional<Glide> glide_;    // the last; its end is where the arrow is
  std::vector<double> rings_;     // when they begin
  std::optional<bool> wheelsUp_;  // while the wheel turns
  std::optional<int64_t> keys_;   // while they are shown
  bool ends_ = false;             // what is held is to go with the next beat
};

}  // namespace plim_host
