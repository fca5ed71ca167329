#include <gtest/gtest.h>

#include "Desktop/X11/Clients.h"
#include "Desktop/X11/Properties.h"

using namespace Desktop;

TEST(Connection, ReadsTheDesktop) {
  auto x = X11::shared();
  ASSERT_TRUE(x);
  EXPECT_EQ(x->name(x->atom("_NET_WM_NAME")), "_NET_WM_NAME");
  auto manager = X11::Property(*x, x->root(), "_NET_SUPPORTING_WM_CHECK").number();
  ASSERT_TRUE(manager);
  EXPECT_EQ(X11::Property(*x, *manager, "_NET_WM_NAME").bytes(), "Openbox");
  EXPECT_EQ(X11::Property(*x, x->root(), "_NOT_THERE").bytes(), std::nullopt);
  EXPECT_GT(X11::processesOf(*x, {*manager})[0], 1);
}
