#!/usr/bin/env bash
# Prints the prefix of a Python 2.7 with its shared library. Debian has no package of it. If no other installation is
# found, this downloads the official source release, checks it, and builds it once, outside of the checkout.
set -euo pipefail

version=2.7.18
sha256=da3080e3b488f648a3d7a4560ddee895284c3380b11d6de75edb986526b9a814
fetch=$(dirname "$(realpath "$0")")/fetch.sh
own=${XDG_CACHE_HOME:-$HOME/.cache}/kivo/python-$version-system-ffi

usable() { [ -n "$1" ] && [ -f "$1/include/python2.7/Python.h" ] && compgen -G "$1/lib/libpython2.7.so*" >/dev/null; }

for prefix in "${KIVO_PYTHON27:-}" "$(python2.7-config --prefix 2>/dev/null || true)" \
  "${PYENV_ROOT:-$HOME/.pyenv}"/versions/2.7* "$own"; do
  if usable "$prefix"; then
    echo "$prefix"
    exit 0
  fi
done

mkdir -p "$(dirname "$own")"
work=$(mktemp -d "$own.XXXXXX") # in the same folder, so that the result can be moved there as a whole
trap 'rm -rf "$work"' EXIT
archive=Python-$version.tgz

echo "Fetching and building Python $version (once, a few minutes)" >&2
if ! "$fetch" "$work/$archive" $sha256 python2.7 "python2.7_$version.orig.tar.gz" \
  "https://www.python.org/ftp/python/$version/$archive"; then
  echo "Python 2.7 with its shared library is missing, and $archive could not be fetched." >&2
  echo "Set KIVO_PYTHON27 to the prefix of an installed one." >&2
  exit 1
fi
tar -xzf "$work/$archive" -C "$work"
cd "$work/Python-$version"
# The libffi in the release is so old that it aborts if the system's libffi is loaded too, and the graphics driver loads
# that.
./configure --prefix="$own" --enable-shared --enable-unicode=ucs4 --with-system-ffi LDFLAGS="-Wl,-rpath,$own/lib" \
  >"$work/log" 2>&1 &&
  make -j"$(nproc)" >>"$work/log" 2>&1 && make install DESTDIR="$work" >>"$work/log" 2>&1 ||
  { tail -n 30 "$work/log" >&2; exit 1; }
usable "$own" || { rm -rf "$own" && mv "$work$own" "$own"; } # another process may have built it in the meantime
echo "$own"
