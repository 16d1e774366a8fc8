// Diagrams: their points, layouts and looks, each change undone; what people do to single shapes stays with them, also
// in files. Argument: a folder.
const different = values => new Set(values).size;
const deck = Application.Presentations.Add(0), slide = deck.Slides.Add(1, 12), shapes = slide.Shapes;
const outline = art => [...art.AllNodes].map(node => "-".repeat(node.Level - 1) + node.Text).join(" ");
const words = shape => [...shape.GroupItems].filter(item => item.HasTextFrame && item.TextFrame.HasText).map(item => item.TextFrame.TextRange.Text).join(" ");

const box = shapes.AddShape(1, 100, 60, 500, 300);
box.TextFrame.TextRange.Text = "a\rb\rc\rd";
box.TextFrame.TextRange.Paragraphs(2).IndentLevel = 2;
const look = name => [...Application.SmartArtLayouts].find(layout => layout.Id.endsWith(":" + name));
box.ConvertTextToSmartArt(look("tree"));
const shape = shapes(1), art = shape.SmartArt;
same([shapes.Count, shape.HasSmartArt, shape.Type, outline(art), words(shape)], "1,-1,24,a -b c d,a b c d", "diagram of a text");
same([shape.Left, shape.Top, shape.Width, shape.Height].map(Math.round), "100,60,500,300", "place");

// Links and alternative texts stay.
const source = deck.Slides.Add(2, 12), said = source.Shapes.AddTextbox(1, 50, 50, 400, 200);
said.TextFrame.TextRange.Text = "see here\rand there";
said.TextFrame.TextRange.Characters(5, 4).ActionSettings(1).Hyperlink.Address = "https://example.org/";
said.AlternativeText = "Where to look";
said.ConvertTextToSmartArt(Application.SmartArtLayouts(1));
const linked = [...source.Shapes(1).GroupItems].find(item => item.HasTextFrame && item.TextFrame.TextRange.Text === "see here");
same([linked.TextFrame.TextRange.Characters(5, 4).ActionSettings(1).Hyperlink.Address, source.Shapes(1).AlternativeText],
    "https://example.org/,Where to look", "link and alternative text of a text that became a diagram");
source.Delete();

const held = deck.Slides.Add(2, 2), content = held.Shapes.Placeholders.Count, placed = held.Shapes.AddSmartArt();
same([placed.Type, placed.PlaceholderFormat.ContainedType, held.Shapes.Placeholders.Count], [14, 24, content], "diagram in the place of a text");
held.Delete();

// Other layouts and back: the diagram and the list beside it have a half each.
const handouts = Application.Presentations.Add(0), halves = handouts.Slides.Add(1, vyLayoutTwoObjects);
halves.Shapes.Placeholders(3).TextFrame.TextRange.Text = "list";
halves.Shapes.AddSmartArt();
const halfPlaces = () => [...halves.Shapes].filter(own => own.Type === 14).map(own => [own.Left, own.Top, own.Width, own.Height].map(Math.round).join(" ")).join();
const usualHalves = halfPlaces();
for (const type of [vyLayoutObject, vyLayoutTitleOnly, vyLayoutTwoObjects]) {
    halves.Layout = type;
    same(halfPlaces(), usualHalves, "a diagram beside a list in layout " + type);
}
const page = handouts.PageSetup, usualSize = [page.SlideWidth, page.SlideHeight];
page.SetSlideSize(720, 540, 1);
const [shownArt, shownList] = [...halves.Shapes].filter(own => own.Type === 14).slice(1);
same([shownArt.Width, shownArt.Top].map(Math.round), [shownList.Width, shownList.Top].map(Math.round), "halves of a slide of another size");
page.SetSlideSize(...usualSize, 1);
same(halfPlaces(), usualHalves, "halves of the old size");
handouts.Close();

const named = () => [...shape.GroupItems].filter(item => item.HasTextFrame && item.TextFrame.HasText).map(item => item.Name).join(), givenNames = named();
art.Reverse = -1;
art.Reverse = 0;
same(named(), givenNames, "names after new layouts");

// Changes of the points: [what is done to "a -b c d", the outline then]
const start = outline(art), node = letter => [...art.AllNodes].find(own => own.Text === letter);
const old = letter => node(letter).Shape.DiagramNode; // as scripts of older programs know it
const changes = [
    [() => node("c").AddNode().Text = "x", "a -b c x d", 2],
    [() => node("c").AddNode(2), "a -b  c d"],
    [() => node("c").AddNode(3), "a -b  -c d"],
    [() => node("c").AddNode(4), "a -b c - d"],
    [() => art.Nodes.Add(), "a -b c d "],
    [() => node("c").Demote(), "a -b -c d"],
    [() => node("b").Promote(), "a b c d"],
    [() => node("a").Delete(), "b c d"],
    [() => node("a").ReorderDown(), "c a -b d"],
    [() => node("d").ReorderUp(), "a -b d c"],
    [() => node("b").Text = "bee", "a -bee c d"],
    [() => old("c").AddNode(2, 1), "a -b c  d"],
    [() => old("b").MoveNode(old("d"), 2), "a c d b"],
    [() => old("c").MoveNode(old("c"), 1), "c a -b d"],
    [() => old("a").SwapNode(old("d"), true), "d c a -b"],
    [() => old("a").SwapNode(old("d"), false), "d -b c a"],
    [() => old("a").TransferChildren(old("c")), "a c -b d"],
    [() => old("d").ReplaceNode(old("c")), "a -b d"],
    [() => old("a").Children.AddNode(1, 1), "a - -b c d"],
    [() => old("d").MoveToSubNode(old("a")), "a -b -d c"],
    [() => old("b").AboveNode().MoveNode(old("d"), 2), "c d a -b"],
];
for (const [change, expected, steps = 1] of changes) {
    change();
    same(outline(art), expected, "outline after " + change);
    same(words(shape).split(" ").sort(), expected.replace(/-/g, "").split(" ").filter(word => word).sort(), "words after " + change);
    for (let i = 0; i < steps; ++i)
        deck.Undo();
    same([outline(art), words(shape)], [start, "a b c d"], "diagram after undoing " + change);
}
const text = node("a").TextFrame2.TextRange;
node("b").Text = "bee";
text.Text = "ay";
same(outline(art), "ay -bee c d", "outline after writing through a text that was held");
deck.Undo();
deck.Undo();
for (const wrong of [() => node("a").Demote(), () => node("a").Promote(), () => node("a").ReorderUp(), () => art.AllNodes(9), () => art.SetLayout("no such"), () => shapes.AddSmartArt("no such")])
    fails(wrong);

// What people chose for one text outlives any number of new layouts.
const shown = letter => [...shape.GroupItems].find(item => item.HasTextFrame && item.TextFrame.TextRange.Text === letter).TextFrame.TextRange;
shown("a").ParagraphFormat.Alignment = 1;
shown("a").Font.Size = 11;
for (const text of ["x", "y", "c"])
    art.AllNodes(3).Text = text;
same([shown("a").ParagraphFormat.Alignment, shown("a").Font.Size], "1,11", "alignment and size after new layouts");
for (let i = 0; i < 5; ++i)
    deck.Undo();

// A long text in one box makes the letters of all boxes smaller, whoever writes it
const letters = () => [...shape.GroupItems].filter(item => item.HasTextFrame && item.TextFrame.HasText).map(item => item.TextFrame.TextRange.Font.Size);
const large = letters(), long = "Responsibilities and duties of everybody who takes part in this work";
shown("a").Text = long;
same([different(letters()), letters()[0] < large[0]], [1, true], "sizes with a long text " + letters());
shown(long).Font.Size = 7;
shown("c").Text = long + long;
same(letters().filter(size => size === 7).length, 1, "a chosen size among " + letters());
for (let i = 0; i < 3; ++i)
    deck.Undo();
same(letters(), large, "sizes without long texts");

same([...node("a").Shapes].some(own => own.Name === node("a").Shape.Name), true, "shape among those of its point");
same([...shape.DiagramNode.Children].map(own => own.Shape.TextFrame.TextRange.Text), "a,c,d", "nodes of the diagram's own node");
same(old("c").NextNode().Shape.TextFrame.TextRange.Text, "d", "next node");
fails(() => old("d").NextNode());
fails(() => old("a").MoveNode(old("b"), 1));
// What people turned stays turned when the diagram is laid out again
for (const angle of [30, 45, 0]) {
    node("c").Shape.Rotation = angle;
    art.AllNodes.Add();
    same(node("c").Shape.Rotation, angle, "turn of a part");
}
while (outline(art) !== start)
    deck.Undo();
// Those below a point of an organisation chart stand beside or under each other
const staff = shapes.AddShape(1, 60, 60, 600, 400);
staff.TextFrame.TextRange.Text = "boss\r1\r2\r3\r4";
for (const i of [2, 3, 4, 5])
    staff.TextFrame.TextRange.Paragraphs(i).IndentLevel = 2;
staff.ConvertTextToSmartArt(look("organisation"));
const chart = shapes(shapes.Count), boss = chart.SmartArt.Nodes(1);
const spots = [...boss.Nodes].map(own => own), bounds = () => spots.map(own => own.Shape).map(own => [own.Left + own.Width / 2, own.Top].map(Math.round));
const middle = () => Math.round(boss.Shape.Left + boss.Shape.Width / 2);
for (const [branch, columns, rows, sides] of [[1, 4, 1, 0], [2, 2, 2, 0], [3, 1, 4, -1], [4, 1, 4, 1]]) {
    boss.Shape.DiagramNode.Layout = branch;
    const all = bounds();
    same([boss.Shape.DiagramNode.Layout, different(all.map(own => own[0])), different(all.map(own => own[1]))], [branch, columns, rows], "branch");
    if (sides)
        same(all.every(own => Math.sign(own[0] - middle()) === sides), true, "side of branch " + branch);
}
chart.Delete();
fails(() => old("a").Layout = 3);

shape.Diagram.Convert(4);
same([shape.Diagram.Type, shape.Diagram.Nodes.Count], [4, 3], "converted diagram");
// Looks that older programs had for it
const layers = () => different([...art.Nodes].map(own => own.Shape.Fill.ForeColor.RGB));
const plain = [shape.Diagram.StyleIndex, layers()];
shape.Diagram.StyleIndex = 1;
same([plain, shape.Diagram.StyleIndex, layers()], [[65535, 1], 1, 3], "look of older programs");
fails(() => shape.Diagram.StyleIndex = 10);
deck.Undo();
same([shape.Diagram.StyleIndex, layers()], plain, "undone look");
deck.Undo();

// Every layout shows every word, whatever the depth; then all looks
for (const layout of Application.SmartArtLayouts) {
    art.SetLayout(layout);
    same(art.Layout.Name, layout.Name, "layout");
    if (!/opposites|matrix|hub|crossroads/.test(layout.Id)) // have room for a few points only
        same(words(shape).replace(/\r/g, " ").split(" ").sort(), "a,b,c,d", "words in " + layout.Name);
}

// Those below a member of an organisation hang as its branch says: side by side, in two columns, left or right of the line
art.SetLayout(look("organisation"));
for (const name of ["y", "x"])
    node("b").AddNode().Text = name;
const sides = () => ["b", "x", "y"].map(name => Math.sign(Math.round(node(name).Shape.Left - node("a").Shape.Left))).join(" ");
for (const [branch, expected] of [[2, "-1 1 -1"], [3, "-1 -1 -1"], [4, "1 1 1"], [1, "-1 0 1"]]) {
    old("a").Layout = branch;
    same([old("a").Layout, old("b").Layout, sides()], [branch, 1, expected], "branch " + branch);
}
art.Reverse = true;
same(sides(), "1 0 -1", "organisation from the right");
for (let i = 0; i < 9; ++i)
    deck.Undo();
same(outline(art), start, "organisation without its branch");
art.SetLayout(look("steps"));
const places = () => [...shape.GroupItems].filter(item => item.TextFrame.HasText).sort((a, b) => a.Left - b.Left).map(item => item.TextFrame.TextRange.Text[0]).join("");
same(places(), "acd", "order from the left");
art.Reverse = true;
same([places(), art.Reverse], "dca,-1", "order from the right");
art.Reverse = false;
const first = () => node("a") ? node("a").Shape : art.AllNodes(1).Shape, blue = first().Fill.ForeColor.ObjectThemeColor;
const kept = [first(), first().TextFrame.TextRange];
art.SetColor("Many Colors");
if (first().Fill.ForeColor.ObjectThemeColor === blue)
    throw new Error("colours don't change");
same([kept[0].Name, kept[1].Text], [first().Name, first().TextFrame.TextRange.Text], "shape and text from before");
art.SetQuickStyle(4);

// Words on an arrow stay there, those in an empty place for lower points become such points
art.SetLayout(look("steps"));
const arrow = [...shape.GroupItems].find(item => !item.TextFrame.HasText);
arrow.TextFrame.TextRange.Text = "then";
art.AllNodes(1).Text = "begin";
same(words(shape).split(" ").includes("then"), true, "words on an arrow: " + words(shape));
art.SetLayout(look("columns"));
const empty = [...shape.GroupItems].filter(item => !item.TextFrame.HasText).pop(), lines = art.AllNodes.Count;
empty.TextFrame.TextRange.Text = "one\rtwo";
art.AllNodes(1).Text = "start";
same([art.AllNodes.Count, words(shape).includes("two")], [lines + 2, true], "lines below a point: " + words(shape));
for (let i = 0; i < 6; ++i)
    deck.Undo();

// Effects on single shapes belong to the diagram, so that they outlive its layouts
const effects = slide.TimeLine.MainSequence;
effects.AddEffect(first(), 10, 0, 1, false, -1);
art.Reset();
same([effects.Count, effects(1).Shape.Name], [1, shape.Name], "effect on a shape of a diagram");
deck.Undo();
deck.Undo();

// Shapes that come and go move as those before them, in the order of the diagram: here they come and go again
const count = shape.GroupItems.Count, names = () => [...effects].map(effect => effect.DisplayName.split(":").pop().trim()).join(" ");
for (const exit of [false, true])
    effects.AddEffect(shape, 10, 1, 1, exit, -1);
same(effects.Count, 2 * count, "effects of single shapes");
const moved = names();
node("c").AddNode().Text = "x";
same(effects.Count, 2 * shape.GroupItems.Count, "effects with another shape");
deck.Undo();
deck.Undo();
same(names(), moved, "effects without it");
deck.Undo();
deck.Undo();

// What is done to single shapes stays when the diagram is laid out anew, and in files
art.SetLayout(look("tree"));
first().TextFrame.TextRange.Text = "first";
shape.Fill.ForeColor.RGB = 0x654321; // all boxes
shape.Glow.Radius = 3;
art.AllNodes(1).Shape.Fill.ForeColor.RGB = 0x123456;
const height = art.AllNodes(4).Shape.Height;
art.AllNodes(4).Shape.Height = height * 2;
const check = (art, what) => same([outline(art), art.AllNodes(1).Shape.Fill.ForeColor.RGB, art.AllNodes(2).Shape.Fill.ForeColor.RGB,
    art.AllNodes(2).Shape.Glow.Radius, Math.round(art.AllNodes(4).Shape.Height / art.AllNodes(3).Shape.Height * 10)], ["first -b c d", 0x123456, 0x654321, 3, 20], "diagram " + what);
check(art, "with shapes changed by hand");
deck.SaveAs(arguments[0] + "/changed.pptx");
art.AllNodes(3).Text = "see";
art.AllNodes(3).Text = "c";
check(art, "laid out anew");
deck.SaveAs(arguments[0] + "/new.pptx");
deck.Close();
for (const name of ["changed", "new"]) {
    const copy = Application.Presentations.Open(arguments[0] + "/" + name + ".pptx"), reopened = copy.Slides(1).Shapes(1);
    check(reopened.SmartArt, "of the file " + name);
    reopened.SmartArt.Reset();
    same(Math.round(reopened.SmartArt.AllNodes(4).Shape.Height / height * 10), 10, "height after a reset");
    copy.Close();
}
// Stretched as a whole, in files and when it is laid out anew
const last = Application.Presentations.Open(arguments[0] + "/new.pptx"), wide = last.Slides(1).Shapes(1);
wide.SmartArt.Reset();
const width = wide.SmartArt.AllNodes(1).Shape.Width;
wide.LockAspectRatio = false;
wide.Width *= 1.5;
wide.Height *= 1.5;
last.SaveAs(arguments[0] + "/wide.pptx");
last.Close();
const stretched = Application.Presentations.Open(arguments[0] + "/wide.pptx").Slides(1).Shapes(1);
same(Math.round(stretched.SmartArt.AllNodes(1).Shape.Width / width * 10), 15, "width in a stretched diagram");
stretched.SmartArt.SetLayout("Tiles");
same(Math.round(stretched.Width), Math.round(500 * 1.5), "width of a stretched diagram");
{
    // Nodes outlive the boxes that stand for them
    const chart = Application.Presentations.Add().Slides.Add(1, 12).Shapes.AddSmartArt(Application.SmartArtLayouts.Item(13), 50, 50, 400, 300);
    const node = chart.GroupItems.Item(1).DiagramNode, before = node.Children.Count, child = node.Children.AddNode(1, 1);
    same(child.Shape.Name.length > 0, true, "the box of a new node");
    same(node.Children.Count, before + 1, "children after a new layout");
}
{
    // Boxes and words lead where people said, also when the diagram is laid out anew, and slides may move meanwhile
    const deck = Application.Presentations.Add();
    const target = [1, 2, 3].map(place => deck.Slides.Add(place, 12))[2].SlideID;
    const made = deck.Slides(1).Shapes.AddSmartArt(Application.SmartArtLayouts.Item(1), 50, 50, 600, 300), [first, second] = [1, 2].map(i => made.GroupItems.Item(i));
    made.SmartArt.AllNodes(2).Text = "read more here";
    first.AlternativeText = "A box";
    first.ActionSettings(1).Hyperlink.Address = "https://example.org/box";
    second.ActionSettings(1).Hyperlink.SubAddress = target + ",3,";
    second.TextFrame.TextRange.Characters(6, 4).ActionSettings(1).Hyperlink.Address = "https://example.org/word";
    const check = (deck, what) => {
        const links = [...deck.Slides(1).Hyperlinks].map(link => link.Address || link.SubAddress.split(",")[0]);
        same([deck.Slides(1).Shapes(1).GroupItems.Item(1).AlternativeText, ...links], ["A box", "https://example.org/box", target, "https://example.org/word"], "links " + what);
    };
    check(deck, "of a diagram");
    deck.SaveAs(arguments[0] + "/links.pptx");
    deck.Close();
    const copy = Application.Presentations.Open(arguments[0] + "/links.pptx");
    check(copy, "of the file");
    copy.Slides(1).Shapes(1).SmartArt.AllNodes(2).AddNode().Text = "new";
    check(copy, "of a diagram with one more point");
    copy.Slides(3).MoveTo(1);
    copy.Slides(2).MoveTo(1);
    copy.SaveAs(arguments[0] + "/moved.pptx");
    copy.Close();
    check(Application.Presentations.Open(arguments[0] + "/moved.pptx"), "after a slide has moved");
}
{
    // Everybody keeps the own photo, also when some come later
    const folder = arguments[0] + "/", file = folder + "photos.pptx", draw = (deck, name) => (deck.Slides(1).Export(folder + name + ".png", "png", 320, 180), readFile(folder + name + ".png"));
    let deck = Application.Presentations.Add();
    const slide = deck.Slides.Add(1, 12);
    slide.FollowMasterBackground = false;
    for (const color of [1, 2, 3]) {
        slide.Background.Fill.ForeColor.RGB = 0xFF << 8 * (color - 1);
        slide.Export(folder + color + ".png", "png", 32, 18);
    }
    slide.FollowMasterBackground = true;
    slide.Shapes.AddSmartArt(Application.SmartArtLayouts.Item(1), 50, 50, 600, 300);
    for (const photos of [[1, 2], [3, 0, 1]]) {
        photos.forEach((photo, i) => photo && deck.Slides(1).Shapes(1).GroupItems(i + 1).Fill.UserPicture(folder + photo + ".png"));
        const before = draw(deck, "before");
        deck.SaveAs(file);
        deck.Close();
        deck = Application.Presentations.Open(file);
        same(draw(deck, "after") === before, true, "photos in boxes");
    }
}
{
    // A box with the style of a line has no fill, also when the diagram is laid out anew
    const shapes = Application.Presentations.Add().Slides.Add(1, 12).Shapes, art = shapes.AddSmartArt(Application.SmartArtLayouts.Item(1), 50, 50, 600, 300);
    shapes.AddConnector(1, 10, 10, 100, 100).PickUp();
    art.GroupItems(2).Apply();
    const look = () => [1, 2, 3].map(i => art.GroupItems(i).Fill.Visible);
    same(look(), [-1, 0, -1], "style of a box");
    art.SmartArt.AllNodes(3).AddNode();
    same(look(), [-1, 0, -1], "style in a new layout");
}
{
    // Colours for the whole are for its boxes, not for lines and words beside them
    for (const name of ["organisation", "bars"]) {
        const art = Application.Presentations.Add().Slides.Add(1, 12).Shapes.AddSmartArt(look(name), 50, 50, 600, 300);
        const bare = () => [...art.GroupItems].filter(item => !item.Fill.Visible).length, count = bare();
        for (const fill of [() => art.Fill.ForeColor.RGB = 0x0000FF, () => art.Fill.Visible = true, () => art.Fill.TwoColorGradient(1, 1)]) {
            fill();
            same([count > 0, bare()], [true, count], "parts without a fill after " + fill);
        }
    }
}
{
    // What one step was given goes along with it, whatever happens to the diagram
    let deck = Application.Presentations.Add(), art = deck.Slides.Add(1, 12).Shapes.AddSmartArt(look("steps"), 50, 50, 700, 300);
    const names = ["a", "b", "c"], step = name => [...art.GroupItems].find(item => item.TextFrame.TextRange.Text === name);
    names.forEach((name, i) => art.SmartArt.AllNodes(i + 1).Text = name);
    const texts = shape => shape.TextFrame.TextRange;
    const gifts = [[shape => shape.Fill.ForeColor, "RGB", 0x50B000], [shape => shape.Line, "Weight", 5], [shape => shape.Glow, "Radius", 7],
        [shape => shape, "AlternativeText", "late"], [shape => shape, "Visible", 0], [shape => shape.ActionSettings(1).Hyperlink, "Address", "https://example.org/step"],
        [shape => texts(shape).Font, "Name", "DejaVu Serif"], [shape => texts(shape).ParagraphFormat, "SpaceWithin", 2],
        [shape => shape.TextFrame, "VerticalAnchor", 4], [shape => shape.TextFrame, "MarginLeft", 30]];
    const white = texts(step("b")).Font.Color.RGB, given = () => [...gifts.map(([holder, name]) => holder(step("b"))[name]), texts(step("b")).Font.Color.RGB];
    const reopen = () => {
        deck.SaveAs(arguments[0] + "/gifts.pptx");
        deck.Close();
        deck = Application.Presentations.Open(arguments[0] + "/gifts.pptx");
        art = deck.Slides(1).Shapes(1);
    };
    for (const [holder, name, value] of gifts) {
        holder(step("b"))[name] = value;
        reopen(); // each of them alone makes a difference
    }
    for (const change of [() => art.SmartArt.AllNodes(2).ReorderDown(), () => art.SmartArt.SetLayout(look("cycle")), () => art.SmartArt.SetLayout(look("steps")), reopen, () => art.SmartArt.SetQuickStyle(3)]) {
        change();
        same(given(), [...gifts.map(gift => gift[2]), white], "gifts after " + change);
    }
    // It stays where it was put, and the diagram has its room, however far the step reaches
    const places = () => [step("b"), art].map(shape => [shape.Left, shape.Top, shape.Width, shape.Height].map(Math.round));
    step("b").Height *= 2;
    step("b").Top -= 70;
    const put = places();
    same(put[1], [50, 50, 700, 300], "frame around a step that reaches out of it");
    for (const change of [() => art.SmartArt.SetColor(3), reopen, () => art.SmartArt.SetColor(4)]) {
        change();
        same(places(), put, "places after " + change);
    }
}
{
    // A small word makes no others small
    const art = Application.Presentations.Add().Slides.Add(1, 12).Shapes.AddSmartArt(look("steps"), 50, 50, 700, 300);
    art.SmartArt.AllNodes(1).Text = "small large";
    const word = start => [...art.GroupItems].find(item => item.TextFrame.TextRange.Text === "small large").TextFrame.TextRange.Characters(start, 5).Font;
    word(1).Size = 9;
    for (const name of ["columns", "cycle", "steps"]) {
        art.SmartArt.SetLayout(look(name));
        same([word(1).Size, word(7).Size > 9], [9, true], "sizes of words in " + name);
    }
}
{
    // Bullets and the distances between them find room in their boxes
    const text = Application.Presentations.Add().Slides.Add(1, 12).Shapes.AddTextbox(1, 50, 50, 850, 330);
    text.TextFrame.TextRange.Text = "Venue\rHall\rGarden\rFood\rMusic";
    [2, 3].forEach(line => text.TextFrame.TextRange.Paragraphs(line).IndentLevel = 2);
    text.ConvertTextToSmartArt(look("matrix"));
    const art = text.Parent.Shapes(1);
    for (const name of ["matrix", "winding", "steps", "cycle"]) {
        art.SmartArt.SetLayout(look(name));
        const box = [...art.GroupItems].find(item => item.HasTextFrame && item.TextFrame.TextRange.Text.startsWith("Venue")), words = box.TextFrame.TextRange;
        same(words.BoundTop + words.BoundHeight < box.Top + box.Height, true, "text inside its box in " + name);
    }
}
