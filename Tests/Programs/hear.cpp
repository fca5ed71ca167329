#include "plim-host/MenuBar/WindowWalk.h"

namespace {

struct Ear : TestDesktop {
  void TestBody() override {}
};

}  // namespace

/// Hears the window in front of a process, as WindowWalk does: no program reads its own. Arguments: the process, what
/// the window is called where something is wrong with it, and the key that goes through it.
int main(int, char** arguments) {
  Ear ear;
  if (WindowWalk(ear, std::stoi(arguments[1])).hear(arguments[2], arguments[3]).empty()) {
    ADD_FAILURE() << arguments[2] << " has nothing to hear";
  }
  return testing::UnitTest::GetInstance()->Failed();
}
