#!/usr/bin/env bash
# fetch.sh FILE SHA256 PACKAGE NAME ADDRESS: a source release. Debian keeps it as PACKAGE's for an older release, so a machine
# that can install packages needs no other host; else it comes from ADDRESS.
set -euo pipefail

for source in $(apt-get indextargets --format "\$(REPO_URI)pool/main/${3:0:1}/$3/$4" 'Created-By: Packages' \
  'Label: Debian' | sort -u) "$5"; do
  # Only a whole file gets the name.
  said+=$(/usr/lib/apt/apt-helper download-file "$source" "$1.part" "SHA256:$2" 2>&1)$'\n' && mv "$1.part" "$1" && exit
done
echo "$said" >&2
exit 1
