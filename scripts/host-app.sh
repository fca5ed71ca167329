#!/usr/bin/env bash
# Builds plim and installs it in ~/.local/share/plim. Opening it from the menu of applications has it start at each login.
# Usage: host-app.sh [PRESET], or host-app.sh remove, which ends plim and takes it away again; settings, history and vault stay
set -euo pipefail
cd "$(dirname "$0")/.."
data=${XDG_DATA_HOME:-$HOME/.local/share} config=${XDG_CONFIG_HOME:-$HOME/.config}
app=$data/plim/plim.app

if [ "${1:-}" = remove ]; then
  [ ! -x "$app/Contents/MacOS/plim-host" ] || "$app/Contents/MacOS/plim-host" service uninstall || true  # it may run without
  for window in $(pgrep -u "$UID" -x plim-host); do  # those of the first start may be open still
    case $(readlink "/proc/$window/exe") in "$app"/*) kill "$window" ;; esac
  done
  for command in "$HOME"/.local/bin/{plim,plim-host}; do
    case $(readlink "$command") in "$app"/*) rm "$command" ;; esac
  done
  find "$HOME/.config" -path '*/NativeMessagingHosts/app.plim.chrome.json' -delete
  defaults=$config/mimeapps.list
  if [ -f "$defaults" ]; then
    sed -i '/^x-scheme-handler\/plim=/d' "$defaults"
    grep -qvE '^(\[Default Applications\])?$' "$defaults" || rm "$defaults"  # plim's was the only one
  fi
  rm -rf "$data/applications/plim.desktop" "$app" "${XDG_CACHE_HOME:-$HOME/.cache}/plim" \
    "${XDG_STATE_HOME:-$HOME/.local/state}/app.plim.mac.lock" "${XDG_RUNTIME_DIR:-/run/user/$UID}/app.plim.mac.fill"
  echo "Removed $app; your settings lie in $config/plim, your vault in $data/plim"
  exit
fi

preset=${1:-release}
scripts/build "$preset" plim-host plim

mkdir -p "$(dirname "$app")"
new="$app.new"
rm -rf "$new"
scripts/make-app "build/$preset/bin" "$new"
echo "$PWD" > "$new/Contents/source"  # from where it can be built anew
sync -f "$new"  # before the old one goes: a power cut could leave neither
rm -rf "$app"
mv "$new" "$app"
host="$app/Contents/MacOS/plim-host"
"$host" launcher
echo "Installed $app; plim is in the menu of applications"
case $("$host" service) in
  *"state: running"*) "$host" service restart ;;  # it would miss its own build
  # Some menus show a first entry after the next login only, and GNOME's leads to the plim that runs in a terminal.
  *) echo "To open it for the first time:  ~/.local/bin/plim-host open" ;;
esac
