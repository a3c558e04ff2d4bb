# Sourced by ./play, ./test and ./install: brings what the machine lacks, then builds.
# Shows progress on the terminal; in a log only what matters.

set -euo pipefail
root=$(cd "$(dirname "${BASH_SOURCE[0]}")/.." && pwd)
cd "$root"

say() { printf '\033[1m%s\033[0m\n' "$*" >&2; }

installPackages() {
    command -v dpkg-query >/dev/null || { say "Not a Debian system: see scripts/packages.txt for what to install."; return 0; }
    local wanted missing=() package
    wanted=$(sed 's/#.*//' scripts/packages.txt)
    for package in $wanted; do
        [ "$(dpkg-query -W -f='${db:Status-Status}' "$package" 2>/dev/null)" = installed ] || missing+=("$package")
    done
    [ ${#missing[@]} -eq 0 ] && return 0
    say "Installing ${#missing[@]} packages: ${missing[*]}"
    local asRoot=()
    [ "$(id -u)" -eq 0 ] || asRoot=(sudo)
    "${asRoot[@]}" apt-get update -qq
    "${asRoot[@]}" env DEBIAN_FRONTEND=noninteractive \
        apt-get install -y -qq --no-install-recommends "${missing[@]}" >&2
}

# build TARGET...: configures once and builds the named targets, or everything.
build() {
    installPackages
    [ -f build/build.ninja ] || cmake --preset release >&2
    say "Building${*:+ $*}"
    if [ -t 2 ]; then
        cmake --build build --parallel ${*:+--target "$@"} >&2
    else
        NINJA_STATUS='[%f/%t] ' cmake --build build --parallel ${*:+--target "$@"} 2>&1 |
            awk '!/^\[[0-9]+\/[0-9]+\]/ || NR % 50 == 1' >&2
    fi
}
