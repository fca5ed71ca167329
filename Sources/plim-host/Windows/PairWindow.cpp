#include <QApplication>
#include <QHBoxLayout>
#include <QPainter>
#include <QTimer>
#include <QVBoxLayout>
#include <algorithm>

#include "plim-host/Start/PairCommand.h"
#include "plim-host/Windows/Look/Controls.h"
#include "plim-host/Windows/Look/Look.h"
#include "plim-host/Windows/Look/Spoken.h"
#include "plim-host/Windows/Look/Texts.h"

namespace plim_host {
namespace {

/// The code on a light card; each module has whole pixels, so that its edges stay sharp. It stays a picture: an agent
/// that read it could come in as a phone. Those who have the screen read to them hear what it is and how it stands.
class CodeCard : public QWidget {
 public:
  CodeCard(const System::QRCode& code, std::function<QString()> said) : code_(code) {
    setFixedSize(220, 220);
    setFocusPolicy(Qt::StrongFocus);
    speakAs(*this, [this, said = std::move(said)] { return new Spoken(this, said); });
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    constexpr int margin = 14;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(Shade::text));
    painter.drawRoundedRect(rect(), 16, 16);
    painter.setRenderHint(QPainter::Antialiasing, false);
    const int module = (width() - 2 * margin) / code_.side, start = (width() - module * code_.side) / 2;
    for (int at = 0; at < code_.side * code_.side; at++) {
      if (!code_.dark[at]) continue;
      painter.fillRect(start + at % code_.side * module, start + at / code_.side * module, module, module,
                       QColor(Shade::background));
    }
    painter.setRenderHint(QPainter::Antialiasing);
    drawFocus(painter, *this, 15);
  }

 private:
  class Spoken : public QAccessibleWidget {
   public:
    Spoken(QWidget* card, std::function<QString()> said)
        : QAccessibleWidget(card, QAccessible::Graphic), said_(std::move(said)) {}
    QString text(QAccessible::Text kind) const override { return kind == QAccessible::Name ? said_() : QString(); }

   private:
    const std::function<QString()> said_;
  };

  const System::QRCode& code_;
};

class Countdown : public QWidget {
 public:
  Countdown() { setFixedHeight(4); }
  void show(double share) {
    share_ = share;
    update();
  }

 protected:
  void paintEvent(QPaintEvent*) override {
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(Shade::raised));
    painter.drawRoundedRect(rect(), 2, 2);
    painter.setBrush(QColor(Shade::mint));
    painter.drawRoundedRect(QRectF(0, 0, width() * share_, height()), 2, 2);
  }

 private:
  double share_ = 1;
};

class PairWindow : public QWidget {
 public:
  explicit PairWindow(const PairingShown& shown)
      : shown_(shown), total_(std::max(1.0, shown.left())), code_(new CodeCard(shown.code, [this] { return said(); })) {
    hideFromPictures(*this);
    setWindowTitle(QString::fromStdString(shown.title));
    setFixedSize(560, 400);
    code_->setFocus();
    QLabel* title = wrapped(shown.heading, {.pixels = 20, .weight = QFont::Bold});
    QLabel* who = wrapped(shown.note, {.pixels = 15, .color = Shade::secondary});

    auto* words = new QHBoxLayout;
    words->addWidget(state_, 1);
    words->addWidget(time_);
    auto* column = new QVBoxLayout;
    column->setSpacing(14);
    column->addStretch();
    for (QWidget* each : std::initializer_list<QWidget*>{title, who, bar_}) column->addWidget(each);
    column->addLayout(words);
    column->addStretch();
    auto* row = new QHBoxLayout(this);
    row->setContentsMargins(40, 28, 40, 28);
    row->setSpacing(32);
    row->addWidget(code_);
    row->addLayout(column, 1);

    QObject::connect(&clock_, &QTimer::timeout, [this] { tick(); });
    clock_.start(1000);
    QObject::connect(&look_, &QTimer::timeout, [this] { look(); });
    look_.start(int(shown.look * 1000));
    tick();
  }

 private:
  QString said() const {
    const QString how = state_->text() + ". " + time_->text();
    return look_.isActive() ? QString::fromStdString(shown_.codeName) + ". " + how : state_->text();
  }
  void tick() {
    bar_->show(shown_.left() / total_);
    if (!look_.isActive()) return;
    state_->setText(QString::fromStdString(shown_.waiting));
    time_->setText(QString::fromStdString(shown_.leftText(static_cast<int64_t>(shown_.left()))));
  }
  void look() {
    const std::optional<std::string> end = shown_.end();
    if (!end) return;
    look_.stop();
    state_->setText(QString::fromStdString(*end));
    time_->clear();
    QAccessibleEvent now(code_, QAccessible::NameChanged);
    QAccessible::updateAccessibility(&now);
    QTimer::singleShot(int(shown_.endShown * 1000), qApp, &QCoreApplication::quit);
  }

  const PairingShown& shown_;
  const double total_;
  CodeCard* const code_;
  Countdown* const bar_ = new Countdown;
  QLabel* const state_ = wrapped("", {.color = Shade::secondary});
  QLabel* const time_ = label("", {.color = Shade::secondary});
  QTimer clock_, look_;
};

}  // namespace

/// Returns when the window is closed, or its end was read.
extern "C" void showPairing(const PairingShown& shown) {
  char name[] = "plim";
  char* arguments[] = {name, nullptr};
  int count = 1;
  QApplication app(count, arguments);
  dress(app);
  PairWindow window(shown);
  bringToFront(window);
  QApplication::exec();
}

}  // namespace plim_host
