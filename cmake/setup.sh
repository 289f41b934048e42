# Sourced by ./run and ./test: brings what the build needs and configures it. Costs nothing when all is there.
set -euo pipefail

# install LIST...: the packages in these files that are not there yet.
install() {
  local packages missing as_root=
  packages=$(grep -hv '^#' "$@" | sort -u)
  # dpkg-query fails when it has never heard of a package.
  missing=$({ dpkg-query -W -f '${Package} ${db:Status-Status}\n' $packages 2>/dev/null || true; } |
    awk '$2 == "installed" { print $1 }' | sort | comm -13 - <(echo "$packages"))
  [ -n "$missing" ] || return 0
  echo "Installing packages:" $missing
  [ "$(id -u)" = 0 ] || as_root=sudo
  $as_root apt-get update -qq
  $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends $missing >/dev/null
}

# configure PRESET: only when its folder is new, or was made for playing and tests are wanted; else Ninja sees to it.
configure() {
  local folder=build/$1
  case $1 in dev | play) folder=build ;; esac
  if [ -f "$folder/build.ninja" ]; then
    [ "$1" = dev ] && grep -q '^KIVO_TESTS:BOOL=OFF' build/CMakeCache.txt || return 0
  fi
  echo "Configuring $folder"
  cmake --preset "$1" >/dev/null
}

# build FOLDER [TARGET...]: a terminal sees Ninja's progress, anything else only what went wrong.
build() {
  echo "Building in $1 (the first time takes some minutes)"
  if [ -t 1 ]; then ninja -C "$@"; else ninja --quiet -C "$@"; fi
}
