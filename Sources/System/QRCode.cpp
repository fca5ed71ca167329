#include "System/QRCode.h"

#include <qrencode.h>

#include <memory>
#include <stdexcept>

#include "System/Library.h"

namespace System {

QRCode QRCode::of(const std::string& text) {
  const Library library{"libqrencode.so.4"};
  const std::unique_ptr<::QRcode, void (*)(::QRcode*)> made(
      library.get<decltype(QRcode_encodeString)>("QRcode_encodeString")(text.c_str(), 0, QR_ECLEVEL_M, QR_MODE_8, 1),
      library.get<decltype(QRcode_free)>("QRcode_free"));
  if (!made) throw std::runtime_error("the text does not fit into a QR code");
  QRCode code{.side = made->width};
  for (int at = 0; at < made->width * made->width; at++) code.dark.push_back(made->data[at] & 1);
  return code;
}

}  // namespace System
