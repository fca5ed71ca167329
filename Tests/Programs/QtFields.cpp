#include <QtWidgets>

/// A list as a program has it that reads a database.
class Rows : public QAbstractTableModel {
 public:
  explicit Rows(int count) : count_(count) {}
  int rowCount(const QModelIndex& parent) const override { return parent.isValid() ? 0 : count_; }
  int columnCount(const QModelIndex&) const override { return 3; }
  QVariant data(const QModelIndex& at, int role) const override {
    if (role == Qt::CheckStateRole && at.row() == 0 && at.column() == 0) return Qt::Checked;
    if (role != Qt::DisplayRole) return {};
    return QString("%1 of row %2").arg(QChar('A' + at.column())).arg(at.row());
  }

 private:
  const int count_;
};

/// A window with one widget of each kind that the tests read and work.
int main(int count, char** arguments) {
  QApplication application(count, arguments);
  QMainWindow window;
  window.setWindowTitle("Qt Fields");
  auto* form = new QFormLayout(new QWidget);
  window.setCentralWidget(form->parentWidget());

  auto* name = new QLineEdit("héllo 한글 😀!");
  form->addRow("&Name", name);
  auto* mail = new QLineEdit;
  mail->setPlaceholderText("mail address");
  // As the field for a file's name does.
  QObject::connect(mail, &QLineEdit::textChanged, [mail](const QString& text) {
    if (text.isEmpty()) mail->setText("filled again");
  });
  form->addRow(mail);
  auto* password = new QLineEdit("secret");
  password->setEchoMode(QLineEdit::Password);
  form->addRow("Password", password);
  form->addRow("Notes", new QPlainTextEdit("one\ntwo"));
  auto* tick = new QCheckBox("Tick");
  tick->setChecked(true);
  form->addRow(tick);
  auto* choice = new QComboBox;
  choice->addItems({"first", "second"});
  choice->setCurrentIndex(1);
  form->addRow("Choice", choice);
  auto* slider = new QSlider(Qt::Horizontal);
  slider->setValue(30);
  form->addRow("Volume", slider);

  auto ask = [&] { QMessageBox::question(&window, "Question", "Sure?"); };
  auto* question = new QPushButton("Ask");
  QObject::connect(question, &QPushButton::clicked, ask);
  form->addRow(question);
  auto* off = new QPushButton("Off");
  off->setEnabled(false);
  form->addRow(off);

  QMenu* file = window.menuBar()->addMenu("&File");
  file->addAction("&Open...", QKeySequence("Ctrl+O"), ask);
  file->addSeparator();
  file->addAction("Ne&ver")->setEnabled(false);
  QMenu* more = file->addMenu("More");
  more->addAction("Rename", QKeySequence("Ctrl+Shift+R"), [&] { window.setWindowTitle("Renamed"); });
  more->addAction("Nothing...");

  // With "group", a box that has a caption of its own around fields with theirs.
  if (count > 1 && arguments[1] == std::string_view("group")) {
    auto* paper = new QGroupBox("Paper");
    auto* inside = new QFormLayout(paper);
    auto* size = new QComboBox;
    size->addItems({"A4", "A5"});
    inside->addRow("Size", size);
    inside->addRow("Copies", new QSpinBox);
    // A field that is taken when the keyboard leaves it.
    auto* day = new QLineEdit("Monday");
    day->setProperty("taken", day->text());
    QObject::connect(day, &QLineEdit::editingFinished, [day] { day->setProperty("taken", day->text()); });
    inside->addRow("Day", day);
    auto* order = new QPushButton("Order");
    QObject::connect(order, &QPushButton::clicked,
                     [&window, day] { window.setWindowTitle("For " + day->property("taken").toString()); });
    inside->addRow(order);
    form->addRow(paper);
  }

  // With "tools", one that stays on, a button that hands the keyboard on, and a key that does so a moment later.
  if (count > 1 && arguments[1] == std::string_view("tools")) {
    QAction* tool = window.addToolBar("Tools")->addAction("Hear");
    tool->setCheckable(true);
    QObject::connect(tool, &QAction::triggered, [&] { window.setWindowTitle("Heard"); });
    auto* state = new QPushButton("Insert");
    state->setFocusProxy(name);
    window.statusBar()->addWidget(state);
    QObject::connect(new QShortcut(QKeySequence("Ctrl+N"), &window), &QShortcut::activated,
                     [name] { QTimer::singleShot(400, name, [name] { name->setFocus(), name->selectAll(); }); });
  }

  // With a number, so many more elements; with a second one, a list of so many rows.
  if (count > 2) {
    auto* table = new QTableView;
    table->setModel(new Rows(QString(arguments[2]).toInt()));
    form->addRow(table);
  } else if (count > 1) {
    auto* many = new QWidget;
    auto* grid = new QGridLayout(many);
    for (int i = 0; i < QString(arguments[1]).toInt(); i++)
      grid->addWidget(new QLabel(QString::number(i)), i / 40, i % 40);
    form->addRow(many);
  }
  window.show();
  // With "file", a dialog that asks for a file's name, and proposes that of one that is there.
  if (count > 1 && arguments[1] == std::string_view("file")) {
    auto* asks = new QFileDialog(&window, "Save as", QDir::homePath());
    asks->setOption(QFileDialog::DontUseNativeDialog);
    asks->setAcceptMode(QFileDialog::AcceptSave);
    asks->selectFile("old.txt");
    asks->show();
  }
  // With "silent", one of which nothing is told.
  QRasterWindow silent;
  if (count > 1 && arguments[1] == std::string_view("silent")) {
    silent.setTitle("Silent");
    silent.setFlags(Qt::Dialog);
    silent.setTransientParent(window.windowHandle());
    silent.resize(200, 100);
    QTimer::singleShot(500, &silent, [&] { silent.show(); });
  }
  // With "open", one that asks which files to open, and has a name in its field that nobody chose.
  if (count > 1 && arguments[1] == std::string_view("open")) {
    auto* asks = new QFileDialog(&window, "Open files", QDir::homePath());
    asks->setOption(QFileDialog::DontUseNativeDialog);
    asks->setFileMode(QFileDialog::ExistingFiles);
    QObject::connect(asks, &QFileDialog::filesSelected, [&](const QStringList& files) {
      window.setWindowTitle(QString("%1 %2").arg(files.size()).arg(QFileInfo(files.last()).fileName()));
    });
    asks->findChild<QLineEdit*>()->setText("none.txt");
    asks->setAttribute(Qt::WA_ShowWithoutActivating);
    asks->show();
  }
  return application.exec();
}
