#!/usr/bin/env bash
# Unpacks the source of Debian's PACKAGE into FOLDER: fetch_source.sh PACKAGE FOLDER. It comes from where this machine
# gets its packages, by lists of its own, so that nothing changes for others.
set -euo pipefail
package=$1 folder=$2
mkdir -p "$folder.apt"/{from,lists/partial,cache/archives/partial}
cd "$folder.apt"
[ ! -s /etc/apt/sources.list ] || sed 's/^deb /deb-src /' /etc/apt/sources.list >from/debian.list
[ ! -s /etc/apt/sources.list.d/debian.sources ] ||
  sed 's/^Types:.*/Types: deb-src/' /etc/apt/sources.list.d/debian.sources >from/debian.sources
cat >conf <<CONF
Dir::Etc::SourceList "/dev/null"; Dir::Etc::SourceParts "$PWD/from";
Dir::State::Lists "$PWD/lists"; Dir::Cache "$PWD/cache";
Acquire::Retries "3"; APT::Sandbox::User "root";
CONF
export APT_CONFIG=$PWD/conf
apt-get update
apt-get source --download-only "$package"
rm -rf "$folder"
dpkg-source -x ./*.dsc "$folder"
