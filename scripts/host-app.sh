#!/usr/bin/env bash
# Builds plim and installs it as ~/Applications/plim.app, from where "plim-host service install" has it start at login.
# Usage: host-app.sh [PRESET]
set -euo pipefail
cd "$(dirname "$0")/.."
preset=${1:-release}
scripts/build "$preset" plim-host plim

app="$HOME/Applications/plim.app"
new="$app.new"
rm -rf "$new"
scripts/make-app "build/$preset/bin" "$new"
rm -rf "$app"
mv "$new" "$app"
host="$app/Contents/MacOS/plim-host"
"$host" launcher
echo "Installed $app; plim is in the menu of applications"
# The one that runs would miss its own build.
case $("$host" service) in
  "not installed"*) ;;
  *) "$host" service restart ;;
esac
