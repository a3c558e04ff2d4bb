#!/usr/bin/env bash
# Renews the pictures of README.md and docs/guide.md.
source "$(dirname "$0")/prepare.sh"
build skins_tests
pictures=$(mktemp -d)
trap 'rm -r "$pictures"' EXIT
VANTOR_PICTURES=$pictures build/tests/skins_tests --gtest_filter='*Screenshots*' --gtest_brief=1
for name in $(grep -oh 'pictures/[^)]*\.png' README.md docs/guide.md | sort -u); do
    cp "$pictures/${name#pictures/}" "docs/$name"
done
