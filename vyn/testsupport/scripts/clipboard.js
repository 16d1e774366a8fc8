// Copies between presentations, as scripts make them. Argument: a folder to write to.
const from = Application.Presentations.Add(0), to = Application.Presentations.Add(0);
const source = from.Slides.Add(1, vyLayoutTitle), target = to.Slides.Add(1, vyLayoutTitle);

// Shapes
const box = source.Shapes.AddShape(1, 100, 100, 200, 80);
box.Name = "Box";
box.TextFrame.TextRange.Text = "Plain and bold";
box.TextFrame.TextRange.Characters(11, 4).Font.Bold = true;
box.Fill.ForeColor.RGB = 0x3366CC;
box.Copy();
const before = target.Shapes.Count;
const pasted = target.Shapes.Paste();
same([pasted.Count, target.Shapes.Count - before], "1,1", "pasted shapes");
const copy = pasted.Item(1);
same([copy.Left, copy.Top, copy.Width, copy.Height], "100,100,200,80", "place of the copy");
same([copy.TextFrame.TextRange.Text, copy.TextFrame.TextRange.Characters(11, 4).Font.Bold], "Plain and bold,-1", "text of the copy");
same(copy.Fill.ForeColor.RGB, 0x3366CC, "colour of the copy");
same(target.Shapes.Paste().Item(1).Left, 110, "second copy, which lies aside");
same(target.Shapes.PasteSpecial(6, 0, "", 0, "", 0).Item(1).Type, 13, "the copy as a picture"); // PNG

// Text without a place lies in the middle of the slide
box.TextFrame.TextRange.Copy();
const middle = to.Slides.Add(2, 12).Shapes.Paste().Item(1), whole = to.PageSetup;
same([middle.Left + middle.Width / 2, middle.Top + middle.Height / 2].map(Math.round), [whole.SlideWidth / 2, whole.SlideHeight / 2].map(Math.round), "middle of pasted text");
to.Slides(2).Delete();

// Text
const text = () => copy.TextFrame.TextRange;
box.TextFrame.TextRange.Characters(7, 8).Copy(); // "and bold"
same(text().Characters(1, 5).Paste().Text, "and bold", "pasted text");
same(text().Text, "and bold and bold", "text with the paste");
same(text().Characters(5, 4).Font.Bold, -1, "formats of pasted text");
text().PasteSpecial(7);
same([text().Text, text().Font.Bold], "and bold,0", "text without its formats");
{
    const whole = text();
    whole.Text = "hello world";
    whole.Characters(1, 5).Paste();
    whole.Characters(10, 5).Paste();
    same(whole.Text, "and bold and bold", "the text around what was replaced");
    whole.Text = "and bold";
}
box.TextFrame.TextRange.Characters(1, 6).Cut();
same(box.TextFrame.TextRange.Text, "and bold", "what cutting leaves");

// The texts of several shapes come together
const page = from.Slides.Item(1).Shapes, both = ["One", "Two"];
for (const name of both) {
    const shape = page.AddTextbox(1, 0, 0, 200, 50);
    shape.Name = name;
    shape.TextFrame.TextRange.Text = name;
}
page.Item("Two").TextFrame.TextRange.Font.Bold = -1;
page.Range(both).TextFrame.TextRange.Cut();
const together = () => page.Item("One").TextFrame.TextRange;
same([together().Text, page.Item("Two").TextFrame.TextRange.Text], ",", "texts after both were cut");
together().PasteSpecial(8);
same(together().Text, "One\rTwo", "both texts pasted");
same(together().Paragraphs(2).Font.Bold, -1, "format of the second text");
for (const name of both) page.Item(name).Delete();

// Highlighted words lie on their highlight wherever they come
{
    const light = page.AddTextbox(1, 0, 0, 200, 50), filled = page.AddShape(1, 0, 0, 200, 50);
    light.TextFrame.TextRange.Text = "yellow, hidden";
    light.TextFrame2.TextRange.Characters(1, 6).Font.Highlight.RGB = 0x00FFFF;
    light.TextFrame2.TextRange.Characters(9, 6).Font.Highlight.RGB = 0xFFFFFF;
    filled.TextFrame.TextRange.Text = "white";
    const white = filled.TextFrame.TextRange.Font.Color.RGB;
    light.TextFrame.TextRange.Copy();
    filled.TextFrame.TextRange.Paste();
    const inks = [1, 9].map(at => filled.TextFrame.TextRange.Characters(at, 1).Font.Color.RGB === white);
    same([white, inks], [0xFFFFFF, false, true], "ink of pasted words on yellow and on white");
    light.Delete();
    filled.Delete();
}

// Slides
source.Name = "First";
from.Slides.Add(2, vyLayoutTitle).Name = "Second";
from.Slides.Range([1, 2]).Copy();
same(to.Slides.Paste(1).Count, 2, "pasted slides");
same([to.Slides.Count, to.Slides.Item(1).Shapes.Item("Box").Name], "3,Box", "slides with the pasted ones");
const object = target.Shapes.AddOLEObject(30, 40, 200);
same([object.Type, object.Left, object.Top, object.Width], "7,30,40,200", "copied slides as an object");
object.Delete();
const empty = target.Shapes.AddOLEObject(-1, -1, -1, -1, "PowerPoint.Show.12"), inside = empty.OLEFormat.Object;
same([empty.OLEFormat.ProgID, inside.Slides.Count], ["PowerPoint.Show.12", 1], "an empty presentation as an object");
empty.OLEFormat.DoVerb("open");
inside.Close();
empty.Delete();
fails(() => target.Shapes.AddOLEObject(-1, -1, -1, -1, "Nobody.Knows.1"), "an object that nobody makes here");
same(to.Designs.Count, 1, "designs: pasted slides take that of their new place");
from.Slides.Item(1).Cut();
same(from.Slides.Count, 1, "slides after one was cut");

// "2 of 40" is true on another master of the presentation, too, but not in another one
{
    const deck = Application.Presentations.Add(), other = Application.Presentations.Add();
    const numberOf = page => [...page.Shapes].find(shape => shape.Type === 14 && shape.PlaceholderFormat.Type === 13);
    deck.Slides.Add(1, vyLayoutText);
    deck.Designs(1).SlideMaster.Copy();
    deck.Designs.Paste(2);
    deck.Slides.Add(2, vyLayoutText).Design = deck.Designs(2);
    other.Slides.Add(1, vyLayoutText);
    other.Designs(1).SlideMaster.Background.Fill.ForeColor.RGB = 0xCCFFCC;
    numberOf(deck.Slides(1).CustomLayout).TextFrame.TextRange.InsertAfter(" of 40");
    deck.Slides(1).HeadersFooters.SlideNumber.Visible = -1;
    deck.Slides(1).Copy();
    for (const [target, position, text] of [[deck, 3, "3 of 40"], [other, 2, "2"]]) {
        target.Slides.Paste(position);
        same(numberOf(target.Slides(position)).TextFrame.TextRange.Text, text, "number of a pasted slide");
    }
}

// Slides of another size are fitted to those around them
const wide = Application.Presentations.Add(0), square = Application.Presentations.Add(0);
for (const deck of [wide, square]) deck.Slides.Add(1, vyLayoutBlank);
square.PageSetup.SlideWidth = square.PageSetup.SlideHeight = wide.PageSetup.SlideHeight;
const edge = wide.PageSetup.SlideWidth - 100;
wide.Slides.Item(1).Shapes.AddShape(1, edge, 0, 100, 100);
wide.Slides.Item(1).Copy();
const fitted = square.Slides.Paste().Item(1).Shapes.Item(1);
if (fitted.Left + fitted.Width > square.PageSetup.SlideWidth + 1 || Math.abs(fitted.Width - fitted.Height) > 0.5)
    throw new Error("the shape lies at " + fitted.Left + ", " + fitted.Width + " wide, " + fitted.Height + " high");

// ... and single shapes come into the page, smaller only where they have no room
for (const [left, width, expected] of [[edge, 100, 100], [0, wide.PageSetup.SlideWidth, square.PageSetup.SlideWidth]]) {
    const shape = wide.Slides(1).Shapes.AddShape(1, left, 20, width, 50), page = square.PageSetup.SlideWidth;
    shape.Copy();
    const pasted = square.Slides(1).Shapes.Paste().Item(1);
    same([pasted.Left + pasted.Width, pasted.Width].map(Math.round), [page, expected].map(Math.round), "a shape from a wider page");
    [pasted, shape].forEach(one => one.Delete());
}

// ... and so are their notes, to the slide and to the paper
{
    const [image, words] = wide.Slides(1).NotesPage.Shapes, file = arguments[0] + "/wide.pptx";
    [image.Left, words.Top] = [image.Left - 5, wide.NotesMaster.Height - words.Height];
    wide.SaveCopyAs(file);
    square.PageSetup.NotesOrientation = 1;
    wide.Slides(1).Copy();
    square.Slides.Paste(1);
    square.Slides.InsertFromFile(file, 1, 1, 1);
    for (const slide of [1, 2]) {
        const [image, words] = square.Slides(slide).NotesPage.Shapes;
        same([image.Width / image.Height, words.Top + words.Height].map(Math.round), [1, square.NotesMaster.Height], "notes of slide " + slide);
    }
}

// Words of tables become as small on smaller slides as those that went along when the slides did
{
    const wide = Application.Presentations.Add(0), file = arguments[0] + "/table.pptx";
    wide.Slides.Add(1, vyLayoutBlank).Shapes.AddTable(2, 2).Table.Cell(1, 1).Shape.TextFrame.TextRange.Text = "Concert";
    wide.SaveCopyAs(file);
    const upright = Application.Presentations.Open(file, 0, 0, 0);
    Object.assign(upright.PageSetup, { SlideWidth: 405, SlideHeight: 720 });
    wide.Slides(1).Copy();
    upright.Slides.Paste(2);
    const sizes = [1, 2].map(slide => [...upright.Slides(slide).Shapes].find(shape => shape.HasTable).Table.Cell(1, 1).Shape.TextFrame.TextRange.Font.Size);
    same(sizes[0], sizes[1], "words of tables on upright slides");
    [upright, wide].forEach(deck => deck.Close());
}

// A slide that keeps its design brings fonts that its document numbers otherwise
const designed = Application.Presentations.Add(0), file = arguments[0] + "/designed.pptx";
designed.Slides.Add(1, vyLayoutText).Shapes.Item(2).TextFrame.TextRange.Text = "One";
designed.SlideMaster.Shapes.Item(2).TextFrame.TextRange.Paragraphs(1).ParagraphFormat.Bullet.Font.Name = "Wingdings 3";
designed.Slides.Item(1).CustomLayout.Shapes.Item(1).TextFrame.TextRange.Font.Name = "DejaVu Serif";
designed.Slides.Item(1).Shapes.Item(2).Fill.ForeColor.RGB = 0x7A3F6B;
const ink = designed.Slides.Item(1).Shapes.Item(2).TextFrame.TextRange.Font.Color.RGB;
designed.SaveCopyAs(file);
for (const name of ["Caladea", "Wingdings 2", "DejaVu Sans"]) target.Shapes.Item(1).TextFrame.TextRange.Font.Name = name;
to.Slides.InsertFromFileKeepFormat(file, 1);
const [title, body] = [1, 2].map(i => to.Slides.Item(1).Shapes.Item(i).TextFrame.TextRange);
same([title.Font.Name, body.ParagraphFormat.Bullet.Font.Name], "DejaVu Serif,Wingdings 3", "fonts of the design");
same(body.Font.Color.RGB, ink, "dark words on a dark ground, as they were");

// Paragraphs that came in whole look alike, the last one too
{
    const page = Application.Presentations.Add(0).Slides.Add(1, 12);
    const newText = () => page.Shapes.AddTextbox(1, 0, 0, 200, 30).TextFrame.TextRange;
    const list = newText(), pasted = newText();
    list.Text = "a\rb\rc";
    list.ParagraphFormat.Alignment = 3;
    list.Copy();
    pasted.Paste();
    same([pasted.Text, pasted.ParagraphFormat.Alignment], "a\rb\rc,3", "pasted paragraphs");
}

// Words in diagrams get as large as the font of their new place allows, and as they were when the old one comes back
{
    const narrow = Application.Presentations.Add(0), wide = Application.Presentations.Add(0), fonts = ["major", "minor"].map(kind =>
        `<a:${kind}Font><a:latin typeface="Liberation Mono"/><a:ea typeface=""/><a:cs typeface=""/></a:${kind}Font>`).join("");
    writeFile(arguments[0] + "/fonts.xml", `<a:fontScheme xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" name="Wide">${fonts}</a:fontScheme>`);
    wide.SlideMaster.Theme.ThemeFontScheme.Load(arguments[0] + "/fonts.xml");
    const place = wide.Slides.Add(1, vyLayoutBlank), art = narrow.Slides.Add(1, vyLayoutBlank).Shapes.AddSmartArt(undefined, 60, 60, 700, 400);
    [...art.SmartArt.AllNodes].forEach(node => node.Text = "Internationalisation");
    const letters = shape => [...shape.GroupItems].find(item => item.TextFrame.HasText).TextFrame.TextRange.Font.Size;
    art.Copy();
    const alone = letters(place.Shapes.Paste()(1));
    narrow.Slides(1).Copy();
    const moved = wide.Slides.Paste(2)(1), small = letters(moved.Shapes(1));
    same([alone < letters(art), small], [true, alone], "letters of a pasted diagram");
    narrow.SaveCopyAs(arguments[0] + "/narrow.pptx");
    moved.ApplyTemplate(arguments[0] + "/narrow.pptx");
    same(letters(moved.Shapes(1)), letters(art), "letters in the old design again");
}

// Layouts that come in with slides get the size of their new place
{
    const from = Application.Presentations.Add(0), small = Application.Presentations.Add(0);
    small.PageSetup.SetSlideDimensions(600, 540, 0);
    small.Slides.Add(1, vyLayoutBlank);
    for (let i = small.SlideMaster.CustomLayouts.Count; i > 0; --i) {
        if (small.SlideMaster.CustomLayouts(i).Name !== small.Slides(1).CustomLayout.Name)
            small.SlideMaster.CustomLayouts(i).Delete();
    }
    from.Slides.Add(1, vyLayoutTitle).Shapes(1).TextFrame.TextRange.Text = "title";
    from.Slides(1).Copy();
    const title = small.Slides.Paste(2)(1).Shapes(1);
    same([small.SlideMaster.CustomLayouts.Count, title.Left >= 0 && title.Left + title.Width <= 600], "2,true", "place of a title on a smaller slide");
}

// Titles that some slides place where the design has them anyway stay in line with the others on slides of another size
{
    const narrow = Application.Presentations.Add(0);
    narrow.PageSetup.SetSlideDimensions(720, 540, 0);
    for (const i of [1, 2]) narrow.Slides.Add(i, 2).Shapes(1).TextFrame.TextRange.Text = "Title " + i;
    const placed = narrow.Slides(2).Shapes(1), left = placed.Left;
    placed.Left = left + 10;
    placed.Left = left;
    narrow.SaveCopyAs(arguments[0] + "/placed.pptx");
    const ways = {
        "pasted": deck => (narrow.Slides.Range([1, 2]).Copy(), deck.Slides.Paste(2)),
        "inserted": deck => deck.Slides.InsertFromFile(arguments[0] + "/placed.pptx", 1, 1, 2),
        "inserted with their design": deck => deck.Slides.InsertFromFileKeepFormat(arguments[0] + "/placed.pptx", 1, 1, 2),
    };
    for (const [way, bring] of Object.entries(ways)) {
        const wide = Application.Presentations.Add(0);
        wide.Slides.Add(1, 2);
        bring(wide);
        const [first, second] = [2, 3].map(i => wide.Slides(i).Shapes(1));
        same([second.Left, second.Width], [first.Left, first.Width], "place of a title that was " + way);
    }
}

// Links of slides that came into another presentation lead to the slides that came along, or to theirs once it comes, too
{
    const guide = Application.Presentations.Add(0), file = arguments[0] + "/guide.pptx";
    for (const title of ["Start", "French", "Arabic", "Left behind"]) guide.Slides.Add(guide.Slides.Count + 1, 2).Shapes.Item(1).TextFrame.TextRange.Text = title;
    const page = guide.Slides.Item(1).Shapes, button = name => Object.assign(page.AddShape(1, 0, 0, 50, 50), { Name: name });
    const lead = (target, slide, event = 1) => target.ActionSettings.Item(event).Hyperlink.SubAddress = slide;
    for (const [name, slide] of [["click", "3"], ["behind", "4"], ["next", "NEXT"], ["inner", "2"], ["other", "3"]]) lead(button(name), slide);
    lead(page.Item("click"), "2", 2);
    page.Range(["inner", "other"]).Group().Name = "group";
    const words = shape => shape.TextFrame.TextRange;
    words(page.Item(2)).Text = "words";
    lead(words(page.Item(2)), "3");
    const table = page.AddTable(1, 1);
    table.Name = "table";
    words(table.Table.Cell(1, 1).Shape).Text = "cell";
    lead(words(table.Table.Cell(1, 1).Shape), "2");
    guide.SaveCopyAs(file);
    const ways = {
        "pasted": deck => (guide.Slides.Range([1, 2, 3]).Copy(), deck.Slides.Paste(3)),
        "inserted": deck => deck.Slides.InsertFromFile(file, 3, 1, 3),
        "inserted with their design": deck => deck.Slides.InsertFromFileKeepFormat(file, 3, 1, 3),
    };
    for (const [way, bring] of Object.entries(ways)) {
        const deck = Application.Presentations.Add(0);
        for (let i = 1; i <= 5; ++i) deck.Slides.Add(i, 2);
        bring(deck);
        const shapes = deck.Slides.Item(3).Shapes, place = (target, event = 1) => target.ActionSettings.Item(event).Hyperlink.SubAddress.replace(/^\d+,/, "");
        const group = shapes.Item("group").GroupItems;
        same([place(shapes.Item("click")), place(shapes.Item("click"), 2), place(shapes.Item("next")), place(group.Item(1)), place(group.Item(2)),
            place(words(shapes.Item(2))), place(words(shapes.Item("table").Table.Cell(1, 1).Shape))],
            "5,Arabic,4,French,-1,-1,NEXT,4,French,5,Arabic,5,Arabic,4,French", "links of slides that were " + way);
        deck.Slides.InsertFromFile(file, 6, 4, 4);
        same(place(shapes.Item("behind")), "6,Left behind", "link to a slide that comes later, " + way);
    }
}

// All of a slide lies on a new one as it did, without a second number
{
    const deck = Application.Presentations.Add(0), full = deck.Slides.Add(1, vyLayoutText), places = slide => [...slide.Shapes].map(shape => [shape.Left, shape.Top].map(Math.round)).sort();
    full.HeadersFooters.SlideNumber.Visible = true;
    full.Shapes(1).TextFrame.TextRange.Text = full.Shapes(2).TextFrame.TextRange.Text = "One";
    full.Shapes(3).TextFrame.TextRange.InsertBefore("Page ");
    full.Shapes.AddTable(2, 2, 100, 300, 200, 60);
    const expected = places(full);
    full.Shapes.Range().Copy();
    const next = deck.Slides.Add(2, vyLayoutText);
    next.HeadersFooters.SlideNumber.Visible = true;
    next.Shapes.Paste();
    same(places(next), expected, "places on a new slide");
    full.Shapes.Range().Cut();
    full.Shapes.Paste();
    same(places(full), expected, "places after cutting all");
    deck.Close();
}

// A line that moves keeps its red words, and takes the colour of its new place else
{
    const deck = Application.Presentations.Add(0), shapes = deck.Slides.Add(1, vyLayoutBlank).Shapes, newText = text => {
        const words = shapes.AddTextbox(1, 0, 0, 400, 30).TextFrame.TextRange;
        words.Text = text;
        return words;
    };
    const from = newText("Mind the red words"), to = newText("Blue: "), colors = text => [...text.Runs()].map(run => run.Text + run.Font.Color.RGB);
    from.Font.Color.RGB = 0x112233;
    from.Characters(10, 3).Font.Color.RGB = 255;
    to.Font.Color.RGB = 0xFF0000;
    from.Copy();
    to.Characters(7, 0).Paste();
    same(colors(shapes(2).TextFrame.TextRange), ["Blue: Mind the " + 0xFF0000, "red255", " words" + 0xFF0000], "colours of pasted words");
    for (const [letters, first, length, expected] of [
        ["BaNaNe Tee", 1, 6, "Ba255,Na" + 0xFF0000 + ",Ne255"], // syllables
        ["BaNaNe Tee", 1, 2, "Ba255"],
        ["Die Frau und das Kind", 1, 3, "Die255"], // a red word of a black sentence
        ["Die Frau", 1, 8, "Die255, Frau" + 0x808080],
    ]) {
        const words = newText(letters), place = newText("x");
        place.Font.Color.RGB = 0x808080;
        if (letters[0] === "B")
            words.Font.Color.RGB = 255;
        words.Characters(letters[0] === "B" ? 3 : 1, letters[0] === "B" ? 2 : 3).Font.Color.RGB = letters[0] === "B" ? 0xFF0000 : 255;
        words.Characters(first, length).Copy();
        place.Characters(2, 0).Paste();
        same(colors(shapes(4).TextFrame.TextRange).slice(1).join(), expected, "colours of letters that were copied: " + letters);
        shapes(4).Delete();
        shapes(3).Delete();
    }
    const lights = newText("\u25BC 1 \u25B2 2");
    lights.Characters(1, 3).Font.Color.RGB = 255;
    lights.Characters(5, 3).Font.Color.RGB = 0xFF00;
    lights.Characters(1, 3).Copy();
    lights.Characters(5, 3).Paste();
    same(colors(shapes(3).TextFrame.TextRange).pop(), "\u25BC 1255", "a red light over a green one");
    shapes(3).Delete();
    const list = newText("One\rTwo\r"), plain = list.Font.Color.RGB;
    list.Paragraphs(1).Font.Color.RGB = 255;
    list.Paragraphs(2).Copy();
    list.Characters(1, 0).Paste();
    same(shapes(3).TextFrame.TextRange.Characters(1, 3).Font.Color.RGB, plain, "colour of a line that moved before a red one");
    for (const [begin, place, expected] of [[1, 3, "1,2,3"], [4, 3, "4,5,6"], [4, 1, "4,5,6"]]) {
        const exercises = newText("A\rB"), next = newText("X\rY"), first = begin === 1 ? 4 : 1;
        for (const [text, start] of [[exercises, first], [next, begin]])
            [...text.Paragraphs()].forEach(line => Object.assign(line.ParagraphFormat.Bullet, { Type: 2, StartValue: start }));
        exercises.Paragraphs(1).Copy();
        next.Characters(place, 0).Paste();
        same([...shapes(5).TextFrame.TextRange.Paragraphs()].map(line => line.ParagraphFormat.Bullet.Number), expected, "numbers of exercises from another box");
        shapes(5).Delete();
        shapes(4).Delete();
    }
    const large = newText("Large\rSmall");
    large.Paragraphs(1).Font.Size = 40;
    large.Paragraphs(1).Copy();
    large.Paragraphs(2).InsertBefore("").Paste();
    same([...shapes(4).TextFrame.TextRange.Paragraphs()].map(line => line.Font.Size), "40,40,18", "sizes of whole lines with their ends");
    deck.Close();
}

// A title that its layout has no place for stays one when it is cut and comes back.
const odd = Application.Presentations.Add(0), loose = odd.Slides.Add(1, vyLayoutTitleOnly);
loose.Shapes(1).TextFrame.TextRange.Text = "Loose";
loose.CustomLayout = [...odd.SlideMaster.CustomLayouts].find(layout => layout.Name === "Blank");
loose.Shapes.Range([1]).Cut();
loose.Shapes.Paste();
same([loose.Shapes.Count, loose.Shapes(1).Type, loose.Shapes(1).TextFrame.TextRange.Text], "1,14,Loose", "title on a blank layout");

// A chart takes a place for charts, not that of a heading which has the same number there.
const compared = odd.Slides.Add(2, vyLayoutComparison), charted = odd.Slides.Add(3, vyLayoutObject);
charted.Shapes.AddChart2(-1, 51);
charted.Shapes(2).Copy();
compared.Shapes.Paste();
same([...compared.Shapes].map(shape => shape.HasChart ? "chart" : Math.round(shape.Top)), "29,133,133,191,chart", "a chart beside another");

// With their own design they lie where that has their places, also on slides of another size
{
    const wide = Application.Presentations.Add(), own = wide.Slides.Add(1, vyLayoutObject);
    own.Shapes.AddTable(3, 3);
    own.Copy();
    const narrow = Application.Presentations.Add();
    narrow.PageSetup.SetSlideSize(wide.PageSetup.SlideWidth * 0.75, wide.PageSetup.SlideHeight, 0);
    narrow.Slides.Add(1, vyLayoutBlank).Select();
    runCommand("RbPasteSourceFormat");
    const slide = narrow.Slides(2), edges = shape => [shape.Left, shape.Top, shape.Width].map(Math.round).join();
    same([narrow.Designs.Count, edges([...slide.Shapes].find(shape => shape.HasTable))], [2, edges(slide.CustomLayout.Shapes(2))], "a table in its own design");
    for (const deck of [wide, narrow]) {
        deck.Saved = true;
        deck.Close();
    }
}

// Shapes find no place among slides; the same data can be pasted again where it can.
{
    const made = Application.Presentations.Add(), window = made.Windows(1), isOffered = () => ["Paste", "PasteSpecial"].map(name => commandState(name).enabled);
    made.Slides.Add(1, vyLayoutBlank).Shapes.AddShape(1, 10, 10, 50, 50).Copy();
    same([9, 7, 9].map(type => {
        window.ViewType = type;
        return isOffered();
    }), "true,true,false,false,true,true", "where a shape can be pasted");
    made.Saved = true;
    made.Close();
}

// No two comments of an author have the same number, wherever they come from.
{
    const made = Application.Presentations.Add(), slide = made.Slides.Add(1, vyLayoutBlank);
    for (const text of ["one", "two"])
        slide.Comments.Add(10, 10, "Ann", "A", text);
    slide.Copy();
    made.Slides.Paste();
    same([...made.Slides].map(one => [...one.Comments].map(comment => comment.AuthorIndex)), "1,2,3,4", "numbers of comments");
    made.Saved = true;
    made.Close();
}

// Ornaments of others' designs lie still, whichever way they come. Their titles go on moving, and the design comes only once
{
    const source = Application.Presentations.Add(0), master = source.SlideMaster, file = arguments[0] + "/moving.pptx", template = arguments[0] + "/moving.potx";
    const moving = deck => [...deck.Designs(deck.Designs.Count).SlideMaster.TimeLine.MainSequence].map(effect => effect.Shape.Name);
    const title = master.Shapes(1).Name, effects = master.TimeLine.MainSequence;
    master.Shapes.AddShape(1, 0, 0, 90, 90).Name = "curtain";
    for (const shape of [title, "curtain"]) effects.AddEffect(master.Shapes(shape), 10, 0, 3, shape === "curtain", -1);
    source.Slides.Add(1, 2);
    source.SaveCopyAs(file);
    source.SaveCopyAs(template);
    const ways = {
        "pasted": deck => source.Slides.Range([1]).DuplicateTo(deck, 1, true),
        "inserted": deck => deck.Slides.InsertFromFileKeepFormat(file, 1),
        "applied": deck => deck.ApplyTemplate(file),
    };
    for (const [way, bring] of Object.entries(ways)) {
        const deck = Application.Presentations.Add(0);
        deck.Slides.Add(1, 2);
        bring(deck);
        const count = deck.Designs.Count;
        same(moving(deck), title, "what moves on a design that was " + way);
        bring(deck);
        same(deck.Designs.Count, count, "designs once it was " + way + " again");
    }
    same(moving(Application.Presentations.Open(template, 0, -1, 0)), title, "what moves in a new presentation");
    same(moving(Application.Presentations.Open(file, 0, 0, 0)), [title, "curtain"], "what moves in the presentation itself");
}
