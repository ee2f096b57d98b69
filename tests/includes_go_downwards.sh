#!/usr/bin/env bash
# Inside app/ a file includes only what lies below it: records, then kit and frame, then services, then screens. Only
# the route table knows the screens.
cd "$(dirname "$0")/.." || exit 2

# upwards FOLDERS ALLOWED: the includes in FOLDERS that lead out of ALLOWED
upwards() {
  grep -rnE '#include "app/' $1 | grep -v '^app/frame/route_table.cpp' | grep -vE "#include \"app/($2)/"
}
! { upwards app/records 'records'
    upwards 'app/kit app/frame' 'records|kit|frame'
    upwards "$(find app -type d -name services)" 'records|kit|frame|[a-z]+/services'; } | grep .
