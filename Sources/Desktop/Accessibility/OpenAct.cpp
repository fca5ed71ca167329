#include "Desktop/Accessibility/OpenAct.h"

#include <fcntl.h>

namespace Desktop {

OpenAct::OpenAct(Element element, std::vector<Element> before, Base::Descriptor socket)
    : element(std::move(element)), before(std::move(before)) {
  fcntl(socket.get(), F_SETFL, 0);
  try {
    System::Launch launch{.program = "cat", .folder = "/", .descriptors = {{0, socket.get()}}};
    reader = std::make_unique<System::Child>(launch);
  } catch (const System::ProcessError&) {
    (void)socket.release();  // open for as long as this process lives, which is the next best
  }
}

}  // namespace Desktop
