// Small deeds that are taken back leave each slide as it looked. Arguments: a folder to paint into, and presentations when
// it isn't our own designs that are to be tried.
const folder = arguments[0] + "/", designs = folder + "../../share/vyn/templates/vyn/Designs/", faults = [];
const files = arguments.length > 1 ? arguments.slice(1) : listFolder(designs).slice(0, 3).map(name => designs + name);
let painted = 0;
function paint(slide) {
    const file = folder + ++painted + ".png";
    slide.Export(file, "png", 480, 360);
    return { file, bytes: readFile(file) };
}

/// Each takes itself back by another deed.
const inText = {
    letter: text => { text.InsertAfter("x"); text.Characters(text.Length, 1).Delete(); },
    lines: text => { const length = text.Length; text.InsertAfter("\rx\ry"); text.Characters(length + 1, 4).Delete(); },
    bold: text => {
        text.Select();
        for (let i = 0; i < (Math.abs(text.Font.Bold) > 1 ? 0 : 2); ++i) // words that differ become the same
            runCommand("Bold");
    },
};
/// Commands that are undone, done again and undone.
const onShape = ["ChangeCase", "Italic", "IncreaseFontSize", "DecreaseFontSize", "FormatAlignRight", "SendToBack", "RotateRight", "FlipVertical", "Duplicate", "Cut"];
const onSlide = ["ResetSlide", "DuplicateSlide", "HideSlide", "NewSlide", "DeleteSlide"];

for (const file of files) {
    const deck = Application.Presentations.Open(file, 0, -1); // no lock beside it: others read the designs
    if (!deck.Slides.Count)
        deck.Slides.Add(1, 2).Shapes(2).TextFrame.TextRange.Text = Array(14).fill("Some words").join("\r");
    const slides = [...deck.Slides].slice(0, 4), seen = slides.map(paint);
    const check = (at, deed) => {
        const now = paint(slides[at]);
        if (now.bytes !== seen[at].bytes) {
            faults.push([file, at + 1, deed, seen[at].file, now.file].join(" "));
            seen[at] = now;
        } else {
            --painted;
        }
    };
    const undone = (at, command, target) => {
        target.Select();
        deck.Saved = -1;
        try {
            runCommand(command);
        } catch (error) { } // not every command suits every shape
        if (deck.Saved)
            return;
        deck.Undo();
        deck.Redo();
        deck.Undo();
        check(at, command);
    };
    slides.forEach((slide, at) => {
        ActiveWindow.View.GotoSlide(at + 1);
        for (const shape of [...slide.Shapes].slice(0, 8)) {
            for (const deed in shape.HasTextFrame && shape.TextFrame.HasText ? inText : {}) {
                inText[deed](shape.TextFrame.TextRange);
                check(at, deed + " in " + shape.Name);
            }
            onShape.forEach(command => undone(at, command, shape));
        }
        onSlide.forEach(command => undone(at, command, slide));
    });
    slides.forEach((slide, at) => check(at, "all"));
    deck.Saved = -1;
    deck.Close();
}
same(faults.join("\n"), "", "looks");
