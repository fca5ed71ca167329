#include "plim-host/Host/FolderLook.h"

#include "System/Files/FolderWatch.h"

namespace plim_host {

constexpr double untilFolderIsThere = 5;  // seconds

FolderLook::FolderLook(const Base::Path& folder, const Base::Path& inner, std::function<void()> look)
    : task_("plim.folder", [folder, inner, look = std::move(look)] {
        System::FolderWatch watch(folder, inner);
        while (!Base::currentStop().stop_requested()) {
          const bool isWatched = watch.begin();
          look();
          watch.wait(isWatched ? System::Limit() : System::Limit::in(untilFolderIsThere));
        }
      }) {}

}  // namespace plim_host
