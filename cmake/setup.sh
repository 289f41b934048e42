# Sourced by ./run and ./test: brings what the build needs and configures it. Costs nothing when all is there.
set -euo pipefail

packages=$(grep -v '^#' cmake/packages.txt)
# dpkg-query fails when it has never heard of a package.
missing=$({ dpkg-query -W -f '${Package} ${db:Status-Status}\n' $packages 2>/dev/null || true; } |
  awk '$2 == "installed" { print $1 }' | sort | comm -13 - <(sort <<<"$packages"))
if [ -n "$missing" ]; then
  echo "Installing packages:" $missing
  as_root=
  [ "$(id -u)" = 0 ] || as_root=sudo
  $as_root apt-get update -qq
  DEBIAN_FRONTEND=noninteractive $as_root apt-get install -y -qq --no-install-recommends $missing >/dev/null
fi

# configure PRESET: only when the folder is new; afterwards Ninja sees to it.
configure() {
  local folder=build
  [ "$1" = dev ] || folder=build/$1
  [ -f "$folder/build.ninja" ] || cmake --preset "$1" >/dev/null
}
