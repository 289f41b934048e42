# Used by ./run and ./test: installs what the build needs, and configures it. Takes no time if everything is there.
set -euo pipefail

[ "$(uname -m)" = x86_64 ] || { echo "Kivo runs only on x86-64, and this processor is $(uname -m)." >&2 && exit 1; }

# apt ARGUMENTS...: runs apt-get, and only shows its errors. Waits while other processes hold its locks, which takes
# some minutes on a machine that has just started.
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

# install LIST...: installs the packages in these files, if they are missing.
install() {
  local packages missing
  packages=$(grep -hv '^#' "$@" | sort -u)
  # dpkg-query fails if it does not know a package.
  missing=$({ dpkg-query -W -f '${Package} ${db:Status-Status}\n' $packages 2>/dev/null || true; } |
    awk '$2 == "installed" { print $1 }' | sort | comm -13 - <(echo "$packages"))
  [ -n "$missing" ] || return 0
  echo "Installing packages:" $missing
  apt update
  apt install -y --no-install-recommends $missing
}

# alone COMMAND...: runs the command while no other terminal builds here, because both would write the same files.
# Processes that the command leaves running do not keep the lock. On a network share without locks, it runs without one.
alone() {
  {
    flock -n 9 2>/dev/null || [ $? != 1 ] || { echo "Waiting for another build" && flock 9; }
    "$@" 9<&-
  } 9<.
}

# configure PRESET: only configures a new folder, or one that was made for playing if the tests are needed. In all other
# cases, Ninja configures again if necessary.
configure() {
  local folder=build/$1
  case $1 in dev | play) folder=build ;; esac
  if [ -f "$folder/build.ninja" ]; then
    [ "$1" = dev ] && grep -q '^KIVO_TESTS:BOOL=OFF' build/CMakeCache.txt || return 0
  fi
  echo "Configuring $folder"
  alone cmake --preset "$1" >/dev/null
}

# build FOLDER [TARGET...]: shows Ninja's progress in a terminal, and otherwise only errors.
build() {
  echo "Building in $1 (the first build takes some minutes)"
  if [ -t 1 ]; then alone ninja -C "$@"; else alone ninja --quiet -C "$@"; fi
}
