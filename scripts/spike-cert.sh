#!/usr/bin/env bash
# Makes a host identity: a private key with its own certificate in a PKCS#12 file. Usage: spike-cert.sh [FILE [PASSWORD]]
set -euo pipefail
file=${1:-plim-spike.p12}
export PLIM_IDENTITY_PASSWORD=${2:-zell}
folder=$(mktemp -d)
trap 'rm -rf "$folder"' EXIT
umask 077
openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:prime256v1 -nodes -days 3650 -subj "/CN=plim" \
  -keyout "$folder/key.pem" -out "$folder/certificate.pem" 2> "$folder/log" || { cat "$folder/log" >&2; exit 1; }
openssl pkcs12 -export -inkey "$folder/key.pem" -in "$folder/certificate.pem" -name plim \
  -passout env:PLIM_IDENTITY_PASSWORD -out "$file"
