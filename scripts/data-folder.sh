# Sourced by ./play and ./install: where the user's data folder is, and how one is filled.

# All formats find the data folder through one setting. It stays where it is, with your own presets
# and settings in it, if you have moved it. A program started from the desktop may not know the
# terminal's XDG_CONFIG_HOME, and has written and reads the setting in ~/.config.
settings=("${XDG_CONFIG_HOME:-$HOME/.config}/Tolvane/Vantor-1/DataPath"
    "$HOME/.config/Tolvane/Vantor-1/DataPath")
usual=${XDG_DATA_HOME:-$HOME/.local/share}/Tolvane/Vantor-1.data
data=
for file in "${settings[@]}"; do
    stored=$(cat "$file" 2>/dev/null || true)
    stored=${stored%$'\r'}  # people edit these files
    [ -n "$stored" ] || continue
    # An empty one waits for its disk.
    if [ -n "$(ls -A "$stored" 2>/dev/null)" ] && [ "$(basename "$stored")" = Vantor-1.data ]; then
        data=${data:-$stored}
    elif [ "$stored" != "$usual" ]; then
        # A new one in its place would hide your presets.
        cat >&2 <<END
Your data folder isn't there: $stored
If it is on a disk that isn't connected, connect the disk and start again.
If you have moved the folder, write its new path into $file
Its name has to stay Vantor-1.data.
For a new data folder in your home folder, delete that file.
END
        exit 1
    fi
done
data=${data:-$usual}

# fillDataFolder FOLDER: gives it what ships, with the texts that the guide leads to.
fillDataFolder() {
    cmake -DSOURCE="$root/data/Vantor-1.data" -DMADE="$root/build/made-data" -DDESTINATION="$1" \
        -P cmake/CopyDataFolder.cmake
    cp docs/skins.md docs/soundsets.md "$1/Documentation"
}
