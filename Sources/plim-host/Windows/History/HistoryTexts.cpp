#include "plim-host/Windows/History/HistoryTexts.h"

#include <QPainter>
#include <QPainterPath>

#include "PlimProtocol/History/HistoryDays.h"
#include "plim-host/Windows/Look/Panels.h"
#include "plim-host/Windows/Look/Symbols.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

/// The screen where a comment was left, with the place that it is about.
class PinnedPicture : public QWidget {
 public:
  PinnedPicture(QImage picture, std::optional<PlimProtocol::HistoryPin> pin) : picture_(std::move(picture)), pin_(pin) {
    QSizePolicy policy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    policy.setHeightForWidth(true);
    setSizePolicy(policy);
  }
  bool hasHeightForWidth() const override { return true; }
  int heightForWidth(int width) const override { return drawn(width).height(); }
  QSize sizeHint() const override { return drawn(picture_.width()); }

 protected:
  void paintEvent(QPaintEvent*) override {
    const QRect place({}, drawn(width()));
    QPainter painter(this);
    painter.setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
    QPainterPath corners;
    corners.addRoundedRect(place, 12, 12);
    painter.setClipPath(corners);
    painter.drawImage(place, picture_);
    if (!pin_) return;
    painter.setClipping(false);
    const QPointF at(pin_->x * place.width(), pin_->y * place.height());
    painter.setPen(QPen(QColor(Shade::mint), 2));
    painter.drawEllipse(at, 14, 14);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(Shade::mint));
    painter.drawEllipse(at, 4, 4);
  }

 private:
  QSize drawn(int width) const {
    constexpr int highest = 320;
    return picture_.size().scaled(std::max(1, width), highest, Qt::KeepAspectRatio);
  }

  const QImage picture_;
  const std::optional<PlimProtocol::HistoryPin> pin_;
};

/// Only pictures made of pixels: others can bring in files of this machine.
QImage decoded(const std::string& bytes) {
  const QByteArray data = QByteArray::fromRawData(bytes.data(), qsizetype(bytes.size()));
  const QImage png = QImage::fromData(data, "PNG");
  return png.isNull() ? QImage::fromData(data, "JPG") : png;
}

QWidget* answerBox(const std::string& title, const std::optional<std::string>& text, std::optional<double> at) {
  auto* box = new Card(text ? Shade::raised : Shade::surface, 12);
  QVBoxLayout* lines = column(box, 12, 4);
  auto* head = new QHBoxLayout;
  head->setSpacing(6);
  if (!text) {
    box->setBorder(Shade::line, 1);
    auto* clock = new QLabel;
    clock->setPixmap(symbol("clock", 13, Shade::secondary));
    head->addWidget(clock, 0, Qt::AlignTop);
  }
  head->addWidget(
      wrapped(title, {.pixels = 12, .color = Shade::secondary, .weight = text ? QFont::DemiBold : QFont::Normal}), 1);
  if (text && at) {
    head->addWidget(
        label(PlimProtocol::HistoryClock::clock(*at), {.pixels = 11, .color = Shade::tertiary, .fixed = true}));
  }
  lines->addLayout(head);
  if (text) lines->addWidget(wrapped(*text));
  return box;
}

}  // namespace

QWidget* historyComment(const PlimProtocol::HistoryComment& comment) {
  auto* made = new QWidget;
  QVBoxLayout* all = column(made, 0, 0);
  if (const QImage picture = comment.picture ? decoded(comment.picture->bytes) : QImage(); !picture.isNull()) {
    all->addWidget(new PinnedPicture(picture, comment.pin));
    all->addSpacing(14);
  }
  all->addWidget(wrapped(comment.text, {.pixels = 15, .weight = QFont::DemiBold}));
  if (!comment.line.empty()) {
    all->addSpacing(4);
    all->addWidget(wrapped(comment.line, {.pixels = 12, .color = Shade::secondary}));
  }
  all->addSpacing(14);
  all->addWidget(answerBox(comment.answerTitle, comment.answer, comment.answeredAt));
  return made;
}

QWidget* historyNeed(const PlimProtocol::HistoryNeed& need) {
  auto* made = new QWidget;
  QVBoxLayout* all = column(made, 0, 14);
  auto* box = new Card(Shade::raised, 12);
  auto* parts = new QVBoxLayout(box);
  parts->setContentsMargins(14, 0, 14, 0);
  parts->setSpacing(0);
  for (const PlimProtocol::HistoryPart& each : need.parts) {
    const bool first = &each == &need.parts.front();
    if (!first) parts->addWidget(separator());
    auto* texts = new QVBoxLayout;
    texts->setContentsMargins(0, 10, 0, 10);
    texts->setSpacing(3);
    texts->addWidget(wrapped(each.title, {.pixels = 12, .color = Shade::secondary}));
    texts->addWidget(wrapped(each.text, {.weight = first ? QFont::DemiBold : QFont::Normal}));
    parts->addLayout(texts);
  }
  all->addWidget(box);
  all->addWidget(answerBox(need.answerTitle, need.answer, need.answeredAt));
  return made;
}

}  // namespace plim_host
