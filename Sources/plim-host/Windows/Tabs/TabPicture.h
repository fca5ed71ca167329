#pragma once

#include <QImage>
#include <QWidget>
#include <string>

namespace plim_host {

/// Pictures of a tab of the agents' browser, each as large as there is room.
class TabPicture : public QWidget {
 public:
  /// One that cannot be read leaves the one before.
  void showPicture(const std::string& jpeg);

 protected:
  void paintEvent(QPaintEvent*) override;
  bool hasPicture() const { return !picture_.isNull(); }
  /// Where the picture is; everything while there is none.
  QRectF place() const;

 private:
  QImage picture_;
};

}  // namespace plim_host
