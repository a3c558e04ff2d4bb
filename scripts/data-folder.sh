# Sourced by ./play and ./install: where the user's data folder is, and how one is filled.

# All formats find the data folder through one setting. It stays where it is, with your own presets
# and settings in it, if you have moved it. A program started from the desktop may not know the
# terminal's XDG_CONFIG_HOME, and has written and reads the setting in ~/.config.
settings=("${XDG_CONFIG_HOME:-$HOME/.config}/Tolvane/Vantor-1/DataPath"
    "$HOME/.config/Tolvane/Vantor-1/DataPath")
data=
for file in "${settings[@]}"; do
    [ -d "$data" ] || data=$(cat "$file" 2>/dev/null || true)
done
[ -d "$data" ] || data=${XDG_DATA_HOME:-$HOME/.local/share}/Tolvane/Vantor-1.data

# fillDataFolder FOLDER: gives it what ships, with the texts that the guide leads to.
fillDataFolder() {
    cmake -DSOURCE="$root/data/Vantor-1.data" -DMADE="$root/build/made-data" -DDESTINATION="$1" \
        -P cmake/CopyDataFolder.cmake
    cp docs/skins.md docs/soundsets.md "$1/Documentation"
}
