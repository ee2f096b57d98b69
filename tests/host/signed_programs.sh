#!/usr/bin/env bash
# Fills FOLDER with programs as small as can be, signed by different people, and the certificates that the tests of
# installers need. authority.pem vouches for all but one of them.
set -euo pipefail
rm -rf "$1"
mkdir -p "$1"
cd "$1"

openssl req -x509 -newkey rsa:2048 -nodes -keyout authority.key -out authority.pem -days 3650 -subj /O=Autorité -utf8 \
  -addext keyUsage=keyCertSign

cat >certificates.cnf <<'CNF'
[ca]
default_ca = authority
[authority]
certificate = authority.pem
private_key = authority.key
database = known
new_certs_dir = .
rand_serial = yes
unique_subject = no
default_md = sha256
default_startdate = 20250101000000Z
default_enddate = 20450101000000Z
policy = anybody
[anybody]
organizationName = supplied
[program]
extendedKeyUsage = codeSigning
[mail]
extendedKeyUsage = emailProtection
[server]
extendedKeyUsage = serverAuth
subjectAltName = IP:127.0.0.1
CNF
touch known

# certificate NAME ORGANISATION USE OPTION...
certificate() {
  openssl req -newkey rsa:2048 -nodes -keyout "$1.key" -out "$1.request" -subj "/O=$2"
  openssl ca -batch -config certificates.cnf -in "$1.request" -out "$1.pem" -notext -extensions "$3" "${@:4}"
}
certificate publisher Tolvi program
certificate stranger Autre program
certificate other_use Tolvi mail
certificate expired Tolvi program -startdate 20200101000000Z -enddate 20210101000000Z
certificate server Tolvi server
openssl req -x509 -newkey rsa:2048 -nodes -keyout own_word.key -out own_word.pem -days 3650 -subj /O=Tolvi \
  -addext extendedKeyUsage=codeSigning

# The bytes that make a file a program for 64-bit Windows.
head -c 512 /dev/zero >unsigned.exe
put() { printf "$2" | dd of=unsigned.exe bs=1 seek="$1" conv=notrunc status=none; }
put 0 MZ
put 60 '\x40'
put 64 PE
put 88 '\x0B\x02'
put 196 '\x10'
for signer in publisher stranger other_use expired own_word; do
  osslsigncode sign -certs $signer.pem -ac authority.pem -key $signer.key -in unsigned.exe -out $signer.exe
done
