# Shared by ./run, ./test and ./bench: says what happens, installs what is missing, builds.
set -euo pipefail

say() {
  if [ -t 1 ]; then printf '\033[1m%s\033[0m\n' "$*"; else printf '%s\n' "$*"; fi
}
fail() {
  printf 'Stopped: %s\n' "$*" >&2
  exit 1
}

case "$PWD" in
  *[][#\;\"\$\\]*) fail "the build cannot work below a folder with [ ] # ; \" \$ or \\ in its name: $PWD" ;;
esac

# Installs the packages of the given lists that this machine lacks.
install_packages() {
  command -v dpkg-query > /dev/null || fail "this needs Debian 12 or a system made from it"
  local wanted missing as_root=""
  wanted=$(sed 's/#.*//' "$@")
  missing=$(comm -23 <(tr ' ' '\n' <<< "$wanted" | sed '/^$/d' | sort -u) \
    <(dpkg-query -W -f='${db:Status-Abbrev} ${Package}\n' | sed -n 's/^ii *//p' | sort -u))
  [ -n "$missing" ] || return 0
  say "Installing, which takes some minutes:" $missing
  if [ "$(id -u)" != 0 ]; then
    as_root=sudo
    # `sudo -v` would ask for a password where none is needed, as on rented servers.
    { command -v sudo && sudo true; } > /dev/null || fail "please let an administrator install these \
packages, then try again:
  apt-get install --no-install-recommends" $missing
  fi
  # An installation that was cut short.
  $as_root env DEBIAN_FRONTEND=noninteractive dpkg --configure -a > /dev/null || true
  $as_root apt-get update -qq || fail "the package lists cannot be fetched"
  $as_root env DEBIAN_FRONTEND=noninteractive apt-get install -y -qq --no-install-recommends \
    $missing > /dev/null || fail "the packages above could not be installed"
  # Debian starts what it brings as a service, and again at every boot. The tests start their own.
  if grep -qw lighttpd <<< "$missing"; then
    $as_root systemctl disable --now lighttpd > /dev/null 2>&1 \
      || { $as_root service lighttpd stop && $as_root update-rc.d lighttpd disable; } > /dev/null 2>&1 \
      || true
  fi
}

# check_writable FOLDER FILES...: ends with a hint when somebody else, as root with sudo, has made it.
check_writable() {
  local path
  for path; do
    [ ! -e "$path" ] || [ -w "$path" ] || fail "$1 belongs to $(stat -c %U "$path"): \
remove it with \`sudo rm -r $1\`, then try again"
  done
}

# is_configured FOLDER: for this checkout, and not for one that was moved or copied here.
is_configured() {
  [ -f "$1/build.ninja" ] \
    && [ "$(sed -n 's/^CMAKE_HOME_DIRECTORY:INTERNAL=//p' "$1/CMakeCache.txt")" -ef . ]
}

# build FOLDER [CMAKE OPTIONS... --] [TARGETS...]: configures once, then builds what changed.
build() {
  local folder=$1 options=()
  shift
  while [ $# -gt 0 ] && [ "$1" != -- ]; do options+=("$1") && shift; done
  [ $# -eq 0 ] || shift
  check_writable "$folder" "$folder/build.ninja" "$folder/.ninja_log"
  if ! is_configured "$folder"; then
    say "Configuring $folder"
    cmake --fresh -G Ninja -B "$folder" "${options[@]}" > "$folder.log" 2>&1 \
      || { tail -n 30 "$folder.log"; fail "the build could not be configured"; }
    rm -f "$folder.log"
  fi
  # For users without a home, as in some containers.
  [ -w "${HOME:-}" ] || export CCACHE_DIR=${CCACHE_DIR:-$PWD/build/ccache}
  say "Building $folder"
  ninja -C "$folder" "$@" || fail "the build failed"
}
