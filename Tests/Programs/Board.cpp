#include <QtWidgets>

#include <cstdio>

namespace {

void tell(const QString& line) {
  std::puts(line.toUtf8().constData());
  std::fflush(stdout);
}

/// It is pressed at once, where a QPushButton shows itself pressed for a tenth of a second first.
class Place : public QToolButton {
 public:
  explicit Place(const QString& name) {
    setText(name);
    setFixedSize(30, 26);
    connect(this, &QToolButton::clicked, [name] { tell("pressed " + name); });
  }

 protected:
  void keyPressEvent(QKeyEvent* event) override { tell("key " + event->text()); }
};

}  // namespace

/// A window full of buttons over a field, for measuring. Its argument is their number; their names count from 1. It
/// says on the output what is done in it.
int main(int count, char** arguments) {
  QApplication application(count, arguments);
  QWidget window;
  window.setWindowTitle("Board");
  auto* grid = new QGridLayout(&window);
  grid->setSpacing(1);
  constexpr int columns = 40;
  const int places = count > 1 ? QString(arguments[1]).toInt() : 1000;
  auto* field = new QLineEdit;
  QObject::connect(field, &QLineEdit::textChanged, [](const QString& text) { tell("text " + text.right(40)); });
  for (int i = 0; i < places; i++) grid->addWidget(new Place(QString::number(i + 1)), i / columns, i % columns);
  grid->addWidget(field, grid->rowCount(), 0, 1, columns);
  window.show();
  return application.exec();
}
