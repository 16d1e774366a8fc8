// Looks of groups and of empty places in a text.
const red = 0x0000FF, green = 0x00FF00, blue = 0xFF0000;
const deck = Application.Presentations.Add(0), slide = deck.Slides.Add(1, vyLayoutBlank);
const group = () => {
    const boxes = [green, blue].map((color, i) => {
        const box = slide.Shapes.AddShape(1, 100 + 100 * i, 100, 80, 80);
        box.Fill.ForeColor.RGB = color;
        return box.Name;
    });
    return slide.Shapes.Range(boxes).Group();
};
const colors = shapes => [1, 2].map(i => shapes.Item(i).Fill.ForeColor.RGB);

// A group without a fill keeps the colours of its members; one fill lies over all of them, and stays with them.
let pair = group();
pair.Fill.Transparency = 0.5;
same([colors(pair.GroupItems), pair.GroupItems(2).Fill.Transparency], [green, blue, 0.5], "members of a translucent group");
pair.Fill.ForeColor.RGB = red;
same(colors(pair.GroupItems), [red, red], "members of a red group");
pair.GroupItems(1).Fill.Transparency = 0.25;
same([pair.GroupItems(1).Fill.ForeColor.RGB, pair.GroupItems(2).Fill.Transparency], [red, 0.5], "a changed member");
same(colors(pair.Ungroup()), [red, red], "former members");
pair = group();
pair.Fill.TwoColorGradient(1, 1);
same(pair.GroupItems(2).Duplicate().Item(1).Fill.Type, 3, "copy of a member");

// Painting a group paints its members; a painted group gives the look of its first one.
const model = slide.Shapes.AddShape(1, 500, 10, 50, 50), family = group(), plain = slide.Shapes.AddShape(9, 500, 80, 50, 50);
model.Fill.ForeColor.RGB = red;
model.PickUp();
family.Apply();
same(colors(family.GroupItems), [red, red], "members of a painted group");
family.GroupItems(1).Fill.ForeColor.RGB = blue;
family.PickUp();
plain.Apply();
same(plain.Fill.ForeColor.RGB, blue, "shape painted like a group");

// Each paragraph gets the look of the one in its place, and the text lies in its shape as there.
const sizes = shape => [...shape.TextFrame.TextRange.Paragraphs()].map(own => own.Font.Size);
[model.TextFrame.TextRange.Text, plain.TextFrame.TextRange.Text] = ["Big\rsmall", "one\rtwo\rthree"];
model.TextFrame.TextRange.Paragraphs(1).Font.Size = 40;
model.TextFrame.TextRange.Paragraphs(2).Font.Size = 12;
[model.TextFrame.MarginLeft, model.TextFrame.VerticalAnchor] = [20, 4];
model.PickUp();
plain.Apply();
same([sizes(plain), plain.TextFrame.MarginLeft, plain.TextFrame.VerticalAnchor], [[40, 12, 12], 20, 4], "painted text");

// Raised letters among others are something written.
const raised = shape => [...shape.TextFrame.TextRange.Characters()].map(letter => letter.Font.Superscript ? "^" : "-").join("");
const offsets = [["2029 1", 6], ["1 source", 1], ["plain", 0]].map(([words, at]) => {
    const box = slide.Shapes.AddTextbox(1, 10, 300, 300, 30);
    box.TextFrame.TextRange.Text = words;
    if (at)
        box.TextFrame.TextRange.Characters(at, 1).Font.Superscript = true;
    return box;
});
for (const [from, to, expected] of [[2, 0, "-----^"], [1, 2, "-----"], [1, 0, "-----^"]]) {
    offsets[from].PickUp();
    offsets[to].Apply();
    same(raised(offsets[to]), expected, "footnotes after painting " + [from, to]);
}

// A scene turns a group as one.
pair.GroupItems(1).ThreeD.RotationX = 10;
pair.ThreeD.RotationY = 40;
pair.GroupItems(2).ThreeD.RotationZ = 5;
same(["X", "Y", "Z"].map(axis => pair.ThreeD["Rotation" + axis]), [0, 40, 5], "turns of a group");

// An empty place in a text has no letters to change.
const text = slide.Shapes.AddTextbox(1, 10, 10, 300, 50).TextFrame.TextRange;
text.Text = "abcdef";
text.Characters(3, 0).Font.Color.RGB = red;
same([1, 2, 3].map(i => text.Characters(i, 1).Font.Color.RGB == red), [false, false, false], "letters beside an empty range");

// Gradients are told by what they were made of.
const box = slide.Shapes.AddShape(1, 300, 300, 80, 80);
for (const [style, angle, preset] of [[1, 90, 1], [2, 0, 9], [3, 45, 14], [4, 135, 30]]) {
    box.Fill.PresetGradient(style, 1, preset);
    same([box.Fill.GradientStyle, box.Fill.GradientAngle, box.Fill.PresetGradientType], [style, angle, preset], "ready gradient");
}

// Pictures have a colour, too: that which they show all in all. Scripts with an old path go on with what was there.
const painted = deck.Slides.Add(2, vyLayoutBlank), picture = arguments[0] + "/painted.png";
painted.FollowMasterBackground = false;
painted.Background.Fill.ForeColor.RGB = red;
painted.Export(picture, ".PNG", 60, 40);
box.Fill.UserTextured(arguments[0] + "/nowhere.png");
same(box.Fill.Type, 3, "fill after a missing texture");
box.Fill.UserTextured(picture);
same([box.Fill.Type, box.Fill.TextureType, box.Fill.ForeColor.RGB], [4, 2, red], "texture");
box.Fill.Solid();
same(box.Fill.ForeColor.RGB, red, "solid fill made from a picture");
const letters = slide.Shapes.AddTextbox(1, 10, 200, 300, 50).TextFrame2.TextRange;
letters.Text = "abc";
const background = letters.Font.Fill.BackColor;
same([background.RGB, background.Type], [0xFFFFFF, 1], "colour behind plain letters");

// Points have their height last; a line that comes back is filled.
const line = (...points) => {
    const shape = slide.Shapes.AddPolyline(points);
    return [shape.Left, shape.Top, shape.Width, shape.Height, shape.Fill.Visible].map(Math.round);
};
same(line([10, 0, 20], [100, 0, 60]), [10, 20, 90, 40, 0], "line of points in space");
same(line([10, 20], [100, 20], [100, 60], [10, 20]), [10, 20, 90, 40, -1], "closed line");
// New shapes look like the one that was made the model, and their texts like its text; also in a saved deck.
const models = Application.Presentations.Add(0), makers = [page => page.AddShape(1, 0, 0, 90, 50), page => page.AddTextbox(1, 0, 0, 90, 50), page => page.AddLine(0, 0, 9, 9)];
const made = page => makers.map(make => {
    const shape = make(page);
    if (shape.Connector)
        return shape.Line.Weight;
    const words = shape.TextFrame.TextRange;
    words.Text = "words";
    return [words.Font.Size, words.Font.Color.RGB === red, words.ParagraphFormat.Alignment].join(" ");
});
const first = models.Slides.Add(1, vyLayoutBlank).Shapes;
makers.forEach((make, i) => {
    const model = make(first);
    if (model.Connector) {
        model.Line.Weight = 7;
    } else {
        model.TextFrame.TextRange.Text = "model";
        model.TextFrame.TextRange.Font.Size = 30 + i;
        model.TextFrame.TextRange.Font.Color.RGB = red;
    }
    model.SetShapesDefaultProperties();
});
same(made(first), "30 true 2,31 true 1,7", "shapes like their models");
models.SaveAs(arguments[0] + "/models.pptx");
models.Close();
same(made(Application.Presentations.Open(arguments[0] + "/models.pptx", 0, 0, 0).Slides(1).Shapes), "30 true 2,31 true 1,7", "the same in a saved deck");

// The button that switched the painter on ends it, wherever people have gone since.
{
    const made = Application.Presentations.Add(), painter = () => [commandState("FormatPainter").enabled, commandState("FormatPainter").checked];
    const [first, second] = [1, 2].map(at => made.Slides.Add(at, vyLayoutBlank));
    const box = first.Shapes.AddShape(1, 10, 10, 50, 50);
    for (const goOn of [() => {}, () => second.Select()]) {
        first.Select();
        box.Select();
        runCommand("FormatPainter");
        goOn();
        same(painter(), "true,true", "painter at work");
        runCommand("FormatPainter");
        same(painter()[1], false, "painter that was ended");
    }
    made.Saved = true;
    made.Close();
}
