#!/usr/bin/env bash
# Which slides look otherwise since another version? compare_looks.sh OLD NEW DECK...
# OLD and NEW are the programs (build/release/bin/vyn). Lists the share by which slides differ, most first; pictures stay in ./looks.
set -euo pipefail
old=$(realpath "$1") new=$(realpath "$2")
shift 2
rm -rf looks && mkdir -p looks/{old,new,decks}
cp "$@" looks/decks/ # nothing is written beside the originals
cd looks

paint() { # PROGRAM FOLDER
    local home
    home=$(mktemp -d)
    QT_QPA_PLATFORM=offscreen HOME=$home XDG_RUNTIME_DIR=$home "$1" --script paint.js "$PWD/$2" "$PWD"/decks/* >"$2.log" 2>&1 || true
    rm -rf "$home"
}
cat >paint.js <<'JS'
const [folder, ...files] = arguments, most = 6;
for (const file of files) {
    try {
        const deck = Application.Presentations.Open(file, -1, 0, 0);
        for (let i = 1; i <= Math.min(most, deck.Slides.Count); ++i)
            deck.Slides(i).Export(folder + "/" + file.replace(/.*\//, "") + "-" + i + ".png", "PNG", 480, 360);
        deck.Close();
    } catch (error) {
        print(error.message); // some can't be opened
    }
}
JS
paint "$old" old & paint "$new" new & wait
for picture in old/*.png; do
    name=$(basename "$picture")
    share=$(compare -metric MAE "$picture" "new/$name" null: 2>&1 | sed 's/.*(\(.*\))/\1/') || true
    [ "$share" = 0 ] || echo "$share $name"
done | sort -gr
