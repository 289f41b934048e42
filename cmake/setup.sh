# Sourced by ./run and ./test: brings what the build needs and configures it. Costs nothing when all is there.
set -euo pipefail

[ "$(uname -m)" = x86_64 ] || { echo "Kivo is for x86-64 alone, and this processor is $(uname -m)." >&2 && exit 1; }

# apt ARGUMENTS...: apt-get, which says only what it complains of. It waits while others hold its locks, as a machine does for
# some minutes that has just started.
apt() {
  local as_root= said lock held=
  [ "$(id -u)" = 0 ] || as_root=sudo
  until said=$($as_root env LC_ALL=C DEBIAN_FRONTEND=noninteractive apt-get -qq "$@" 2>&1 >/dev/null); do
    lock=$(grep -o -m1 'Could not get lock.*' <<<"$said") || { echo "$said" >&2 && return 1; }
    [ "$lock" = "$held" ] || echo "Waiting: $lock"
    held=$lock
    sleep 2
  done
  [ -z "$said" ] || echo "$said" >&2
}

# install LIST...: the packages in these files that are not there yet.
install() {
  local packages missing
  packages=$(grep -hv '^#' "$@" | sort -u)
  # dpkg-query fails when it has never heard of a package.
  missing=$({ dpkg-query -W -f '${Package} ${db:Status-Status}\n' $packages 2>/dev/null || true; } |
    awk '$2 == "installed" { print $1 }' | sort | comm -13 - <(echo "$packages"))
  [ -n "$missing" ] || return 0
  echo "Installing packages:" $missing
  apt update
  apt install -y --no-install-recommends $missing
}

# alone COMMAND...: two terminals may build here, and would write the same files. What the command leaves running does not
# keep the lock, and on a share that knows no locks it goes without.
alone() {
  {
    flock -n 9 2>/dev/null || [ $? != 1 ] || { echo "Waiting for another build" && flock 9; }
    "$@" 9<&-
  } 9<.
}

# configure PRESET: only when its folder is new, or was made for playing and tests are wanted; else Ninja sees to it.
configure() {
  local folder=build/$1
  case $1 in dev | play) folder=build ;; esac
  if [ -f "$folder/build.ninja" ]; then
    [ "$1" = dev ] && grep -q '^KIVO_TESTS:BOOL=OFF' build/CMakeCache.txt || return 0
  fi
  echo "Configuring $folder"
  alone cmake --preset "$1" >/dev/null
}

# build FOLDER [TARGET...]: a terminal sees Ninja's progress, anything else only what went wrong.
build() {
  echo "Building in $1 (the first time takes some minutes)"
  if [ -t 1 ]; then alone ninja -C "$@"; else alone ninja --quiet -C "$@"; fi
}
