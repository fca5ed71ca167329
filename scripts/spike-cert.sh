#!/usr/bin/env bash
# Makes a host identity: a private key with its own certificate in a PKCS#12 file. Usage: spike-cert.sh [FILE [PASSWORD]]
set -euo pipefail
here=$(dirname "$0")
host="$here/../build/release/bin/plim-host"
[ -x "$host" ] || "$here/build" release plim-host
[ $# -gt 0 ] || set -- plim-spike.p12
exec "$host" identity "$@"
