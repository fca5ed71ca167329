#!/usr/bin/env bash
# Builds plim and installs it in ~/.local/share/plim. Opening it from the menu of applications has it start at each login.
# Usage: host-app.sh [PRESET]
set -euo pipefail
cd "$(dirname "$0")/.."
preset=${1:-release}
scripts/build "$preset" plim-host plim

app=${XDG_DATA_HOME:-$HOME/.local/share}/plim/plim.app
earlier=$HOME/Applications/plim.app
mkdir -p "$(dirname "$app")"
new="$app.new"
rm -rf "$new"
scripts/make-app "build/$preset/bin" "$new"
rm -rf "$app"
mv "$new" "$app"
if [ -d "$earlier" ] && [ ! -L "$earlier" ]; then rm -rf "$earlier" && ln -s "$app" "$earlier"; fi  # a host may start from there
host="$app/Contents/MacOS/plim-host"
"$host" launcher
echo "Installed $app; plim is in the menu of applications"
# The one that runs would miss its own build.
case $("$host" service) in
  *"state: running"*) "$host" service restart ;;
esac
