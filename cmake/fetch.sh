#!/usr/bin/env bash
# fetch.sh FILE SHA256 PACKAGE NAME ADDRESS: downloads a source release. Debian still has it as a source of PACKAGE in
# an older release, so machines that can install packages need no other server. Otherwise it is downloaded from ADDRESS.
set -euo pipefail

for source in $(apt-get indextargets --format "\$(REPO_URI)pool/main/${3:0:1}/$3/$4" 'Created-By: Packages' \
  'Label: Debian' | sort -u) "$5"; do
  # The file only gets its name when it is complete.
  said+=$(/usr/lib/apt/apt-helper download-file "$source" "$1.part" "SHA256:$2" 2>&1)$'\n' && mv "$1.part" "$1" && exit
done
echo "$said" >&2
exit 1
