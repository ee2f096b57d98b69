#!/usr/bin/env bash
# Uses what ./windows has built as a shop would, under Wine and with the sample shop: signs in, sells a scanned phone,
# writes its receipt, ends, and comes back with the session kept to sell another. The pictures are in build/windows/walk.
source "$(dirname "$0")/../prepare.sh"
source .ci/windows/prepare.sh
build debug tolvi_service
build windows walk
unset WINEPATH  # the folder has all it needs

folder=$PWD/build/windows/walk users=$WINEPREFIX/drive_c/users
rm -f "$folder"/*.png
find "$users" \( -name Tolvi -o -name '*.pdf' \) -prune -exec rm -r {} +

exec 3< <(exec build/debug/tests/tolvi_service)
service=$!
trap 'kill "$service"; wineserver -k' EXIT
read -r TOLVI_API_BASE_URL <&3
export TOLVI_API_BASE_URL

ask() {
  local path=$1
  shift
  curl -sS --fail -H 'Content-Type: application/json' -H "Authorization: Bearer ${token:-}" "$TOLVI_API_BASE_URL/$path" "$@"
}
token=$(ask auth/connexion -d '{"identifiant": "771234567", "mot_de_passe": "2580"}' | jq -r .data.token)
mapfile -t phones < <(ask 'imeis?statut=en_stock' | jq -r '.data[].numero_imei')

# Wine hands on Qt's variables only by names that begin with its own.
day() {
  wineserver -k || true  # what still runs belongs to another screen
  WINEQT_PLUGIN_PATH=Z:$folder WINEQT_QPA_GENERIC_PLUGINS=walk:$1 TOLVI_WALK=Z:$folder TOLVI_WALK_PHONE=$2 \
    timeout 600 xvfb-run -a -s '-screen 0 1280x800x24' wine build/windows/Tolvi/Tolvi.exe
}
day firstDay "${phones[0]}"
day secondDay "${phones[1]}"

expect() { [ "$2" = "$3" ] || { echo "$1: “$2” instead of “$3”" >&2; exit 1; }; }
received=$(curl -sS "${TOLVI_API_BASE_URL%/api}/controle")
sold=$(jq -r '.[] | select(.ligne == "POST /ventes").corps.lignes[].imeis[]' <<<"$received" | xargs)
expect "Phones sold" "$sold" "${phones[0]} ${phones[1]}"
expect "Times signed in, ours included" "$(grep -o '"POST /auth/connexion"' <<<"$received" | wc -l)" 2
pdftotext "$users"/*/Downloads/*.pdf - | grep -q "${phones[0]}" || { echo "The receipt doesn't name the phone." >&2; exit 1; }
