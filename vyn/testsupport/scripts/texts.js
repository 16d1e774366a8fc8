// Characters, paragraphs, bullets and frames: read, written, undone, saved and opened again. Argument: a folder.
const rounded = value => typeof value === "number" ? Math.round(value * 100) / 100 : value;
const file = arguments[0] + "/texts.pptx";
const deck = Application.Presentations.Add(0), slide = deck.Slides.Add(1, 2);
const shape = slide.Shapes(2), text = shape.TextFrame.TextRange;
text.Text = "First point. It goes on.\nSecond point\r\nThird 1.5 point";
same(text.Text, "First point. It goes on.\rSecond point\rThird 1.5 point", "text with any line ends");

// Parts
same([text.Count, text.Paragraphs().Count, text.Lines().Count, text.Runs().Count, text.Characters().Count], "1,3,3,3,53", "counts");
same([...text.Paragraphs()].map(part => part.Start), "1,26,39", "paragraphs");
same([text.Paragraphs(2).Text, text.Paragraphs(9).Text, text.Paragraphs(2, 0).Text], "Second point\r,Third 1.5 point,", "single paragraphs");
same([text.Characters(7, 5).Text, text.Paragraphs(2).Characters(1, 6).Text, text.Lines(2).Start], "point,Second,26", "characters and lines");
const shared = shape.TextFrame2.TextRange;
same([shared.Words(2).Text, shared.Sentences(2).Text, shared.Paragraphs(2)(1).Start], "point,It goes on.\r,26", "words and sentences");
same(text.Paragraphs(1).TrimText().Length, 24, "length without the mark");
const stretch = shape.TextFrame2.GetTextRangeAt(25, 13);
same([stretch.Text, stretch.Start, stretch.Count], "Second point\r,26,1", "a stretch by its place");

// Finding and replacing
same([text.Find("POINT", 12).Start, text.Find("POINT", 0, true), text.Find("t", 0, 0, true)], "33,,", "found texts");
same([text.Find("1\\.5").Text, text.Find("S.*d").Text, text.Find("[0-9]").Start], "1.5,Second,45", "found patterns");
{
    const box = slide.Shapes.AddTextbox(1, 0, 0, 200, 30), signs = box.TextFrame.TextRange;
    signs.Text = "a \u{1F600} ［注］ ＡＢ İplik IŞIK";
    const finds = ["\u{1F600}", "［注］", "［", "ab", "[Ａ]Ｂ", "iplik", "ışık"].map(wanted => signs.Find(wanted).Text);
    same(finds, "\u{1F600},［注］,［,ＡＢ,ＡＢ,İplik,IŞIK", "letters and signs of other scripts");
    box.Delete();
}
same([text.Replace("First", "1st").Text, text.Paragraphs(1).Text], "1st,1st point. It goes on.\r", "replaced text");
deck.Undo();
{
    const box = slide.Shapes.AddTextbox(1, 0, 0, 200, 30);
    box.TextFrame.TextRange.InsertSlideNumber();
    box.TextFrame.TextRange.InsertBefore("Page ");
    const page = box.TextFrame.TextRange;
    same([page.Find("*"), page.Replace("*", "x"), page.Find(" .*").Length, page.Text], ",,1,Page 1", "fields are no characters");
    const next = deck.Slides.Add(2, 7).Shapes.AddTextbox(1, 0, 0, 200, 30).TextFrame.TextRange;
    next.InsertSlideNumber();
    next.Text; // what was asked last is no measure for the others
    deck.SaveCopyAs(arguments[0] + "/texts.txt");
    same(readFile(arguments[0] + "/texts.txt").match(/Page \d/), "Page 1", "number in a file of plain text");
    deck.Slides(2).Delete();
    box.Delete();
}

// Single properties: [owner, member, value, what is read then]
const ownersOf = shape => {
    const text = shape.TextFrame.TextRange.Paragraphs(2), shared = shape.TextFrame2.TextRange.Paragraphs(2);
    return {
        text, font: text.Font, color: text.Font.Color, paragraph: text.ParagraphFormat, bullet: text.ParagraphFormat.Bullet,
        bulletFont: text.ParagraphFormat.Bullet.Font, bulletColor: text.ParagraphFormat.Bullet.Font.Color,
        font2: shared.Font, highlight: shared.Font.Highlight, fill: shared.Font.Fill.ForeColor, line: shared.Font.Line,
        glow: shared.Font.Glow, paragraph2: shared.ParagraphFormat, frame: shape.TextFrame2
    };
};
const owners = ownersOf(shape);
const cases = [
    ["font", "Bold", true, -1], ["font", "Italic", -3, -1], ["font", "Underline", true, -1], ["font", "Shadow", true, -1],
    ["font", "Size", 30.5], ["font", "BaselineOffset", 0.1], ["font", "Name", "Liberation Serif"],
    ["font", "NameFarEast", "Noto Sans CJK SC"], ["font", "NameComplexScript", "DejaVu Sans"], ["color", "RGB", 0x112233],
    ["font", "Superscript", true, -1], ["font", "Subscript", true, -1],
    ["font2", "Strike", 2], ["font2", "StrikeThrough", true, -1], ["font2", "Allcaps", true, -1], ["font2", "Smallcaps", true, -1],
    ["font2", "Kerning", 8], ["font2", "Spacing", 2.5], ["font2", "UnderlineStyle", 15], ["highlight", "RGB", 0x00FFFF],
    ["fill", "ObjectThemeColor", 6], ["line", "Weight", 0.5], ["glow", "Radius", 4],
    ["text", "IndentLevel", 2], ["text", "LanguageID", 1031],
    ["paragraph", "Alignment", 2], ["paragraph", "SpaceWithin", 1.5], ["paragraph", "LineRuleBefore", false, 0],
    ["paragraph", "SpaceBefore", 12], ["paragraph", "LineRuleAfter", false, 0], ["paragraph", "SpaceAfter", 6], ["paragraph", "WordWrap", true, -1],
    ["paragraph", "BaseLineAlignment", 3], ["paragraph", "HangingPunctuation", false, 0],
    ["paragraph2", "LeftIndent", 72], ["paragraph2", "FirstLineIndent", -36], ["paragraph2", "RightIndent", 10],
    ["bullet", "Character", 0x25A0], ["bullet", "RelativeSize", 1.25], ["bullet", "UseTextColor", false, 0],
    ["bulletColor", "RGB", 0x0000FF], ["bulletFont", "Name", "Liberation Mono"],
    ["frame", "MarginLeft", 20], ["frame", "VerticalAnchor", 3], ["frame", "WordWrap", false, 0], ["frame", "AutoSize", 0],
];
for (const [name, member, value, read = value] of cases) {
    const owner = owners[name];
    const before = owner[member];
    owner[member] = value;
    same(rounded(owner[member]), read, member);
    deck.Undo();
    same(owner[member], before, member + " after undoing");
    deck.Redo();
    same(rounded(owner[member]), read, member + " after redoing");
}

// What differs
same([text.Font.Size, text.Font.Name, text.ParagraphFormat.SpaceWithin, text.Font.Color.RGB === 0x112233], "-2,,-2,false", "differing values");
text.Characters(3, 0).Font.Color.RGB = 0x00FF00;
same(text.Characters(3, 1).Font.Color.RGB == 0x00FF00, false, "colour behind a place without letters");
text.Characters(1, 5).Font.Bold = true;
same([text.Paragraphs(1).Font.Bold, text.Characters(1, 5).Font.Bold, text.Characters(6, 3).Font.Bold], "-2,-1,0", "bold parts");
text.Paragraphs(1).Font.Bold = -3;
same([text.Characters(1, 5).Font.Bold, text.Characters(6, 3).Font.Bold], "0,-1", "toggled parts");

// Numbers and tab stops
const third = text.Paragraphs(3).ParagraphFormat, number = third.Bullet;
number.Style = 3;
number.StartValue = 7;
same([number.Type, number.Style, number.StartValue, number.Number, owners.bullet.Type], "2,3,7,7,1", "numbering");
const stops = shared.Paragraphs(3).ParagraphFormat.TabStops;
stops.Add(1, 100);
stops.Add(3, 200.5).Position = 250;
stops(1).Clear();
same([stops.Count, stops(1).Type, stops(1).Position, fails(() => stops(2), "a missing tab stop") !== ""], "1,3,250,true", "tab stops");
same(shared.Paragraphs(2, 2).ParagraphFormat.TabStops.Add(1, 90).Position, 90, "a tab stop of paragraphs that have different ones");
const level = shape.TextFrame.Ruler.Levels(2);
level.LeftMargin = 90;
same([level.LeftMargin, owners.paragraph2.LeftIndent, shape.TextFrame.Ruler.Levels.Count], "90,90,9", "levels");

// Signs make room for themselves and give it back; what bullets lack is said
const signed = slide.Shapes.AddTextbox(1, 50, 50, 400, 40), signedText = signed.TextFrame.TextRange;
signedText.Text = "one\rtwo";
const signs = signedText.ParagraphFormat.Bullet, indents = signed.TextFrame2.TextRange.ParagraphFormat;
signs.Font.Name = "Wingdings";
const standing = () => [signs.Type, indents.LeftIndent, indents.FirstLineIndent];
signs.Visible = true;
same([standing(), signedText.Paragraphs(2).ParagraphFormat.Bullet.Number], "2,33.75,-33.75,2", "numbers that were switched on");
const leftOfLevel = [2, 3, 1].map(depth => { signedText.IndentLevel = depth; return indents.LeftIndent; });
same(leftOfLevel, "69.75,105.75,33.75", "numbers move with their level");
signs.Visible = false;
same(standing(), "0,0,0", "text without numbers");
same(signs.Font.Name !== "Wingdings", true, "numbers in a font of signs");
indents.LeftIndentChars = 200;
signs.Character = 0x2022;
same([indents.LeftIndent, indents.FirstLineIndent], "58.5,-22.5", "a bullet behind an indent in characters");
const listed = deck.Slides.Add(1, vyLayoutText), answers = listed.Shapes(2);
answers.TextFrame.TextRange.Text = "yes\rno";
const hanging = sign => {
    answers.TextFrame.TextRange.ParagraphFormat.Bullet.Character = sign;
    return -answers.TextFrame2.TextRange.ParagraphFormat.FirstLineIndent;
};
const usual = hanging(0x2022), size = answers.TextFrame.TextRange.Font.Size;
same([usual < size, hanging(0x71) > size, hanging(0x2022) === usual], "true,true,true", "room for boxes to tick in the list of a layout");
listed.Delete();
same(fails(() => signed.TextFrame2.TextRange.ParagraphFormat.Bullet.Font.Kerning = 3, "kerning of bullets") !== "", true, "refusal");

// Frames ignore what differing ones answer; lines that no longer wrap stand alike
const frame = signed.TextFrame;
frame.AutoSize = frame.Orientation = frame.VerticalAnchor = -2;
signedText.Paragraphs(1).ParagraphFormat.Alignment = 2;
frame.WordWrap = false;
same([frame.AutoSize, frame.Orientation, signedText.ParagraphFormat.Alignment], "1,1,2", "frame");
same([signed.TextFrame2.WordArtformat, (signed.TextFrame2.WordArtformat = 35, signed.TextFrame2.WordArtformat)], "-2,35", "ready-made looks");
signed.Delete();

// Changes of the text
const box = slide.Shapes.AddTextbox(1, 50, 400, 400, 40), words = box.TextFrame.TextRange;
words.Font.Size = 40;
words.Text = "one two";
same(words.Font.Size, 40, "size that an empty text was given");
words.InsertAfter(" three").Font.Italic = true;
words.InsertBefore("zero ");
const whole = box.TextFrame.TextRange;
same([whole.Text, whole.Characters(13, 5).Font.Italic, whole.Characters(1, 4).Font.Italic], "zero one two three,-1,0", "text with more");
for (const [kind, expected] of [[3, "ZERO ONE TWO THREE"], [1, "Zero one two three"], [4, "Zero One Two Three"], [5, "zERO oNE tWO tHREE"], [2, "zero one two three"]]) {
    whole.ChangeCase(kind);
    same(whole.Text, expected, "letters");
}
same(whole.Characters(13, 5).Font.Italic, -1, "format of changed letters");
const foreign = slide.Shapes.AddTextbox(1, 50, 450, 400, 40), letters = foreign.TextFrame.TextRange;
for (const [language, written, changes] of [
    [0x41F, "ılık içki", [[3, "ILIK İÇKİ"], [4, "Ilık İçki"], [5, "ıLIK iÇKİ"], [2, "ılık içki"]]],
    [0x409, "Sağlıklı bilgi", [[3, "SAĞLIKLI BİLGİ"], [2, "sağlıklı bilgi"]]], // nobody marks it
    [0x408, "οδός", [[3, "ΟΔΟΣ"], [4, "Οδός"]]], // σ ends words as ς
    [0x408, "Πού; Εκεί που ο Μάιος αργεί\rή", [[3, "ΠΟΥ; ΕΚΕΙ ΠΟΥ Ο ΜΑΪΟΣ ΑΡΓΕΙ\rΉ"], [2, "πού; εκεί που ο μάιος αργεί\rή"]]], // capitals have no accents
    [0x408, "ΜΑΛΑΚΕ\u0301Σ ΣΑ\u00ADΣ Σ\u0301Α", [[2, "μαλακε\u0301ς σα\u00ADς σ\u0301α"]]],
    [0x41F, "I\u0307STANBUL", [[2, "istanbul"]]], // İ of two signs
    [0x413, "ijs in vrijheid", [[4, "IJs In Vrijheid"], [1, "IJs in vrijheid"]]],
    [0x409, "see a.example, e.g. today. or not", [[1, "See a.example, e.g. today. Or not"]]],
    [0x407, "Straße z. B. am 5. mai. ja", [[1, "Straße z. B. am 5. mai. Ja"], [3, "STRAẞE Z. B. AM 5. MAI. JA"], [2, "straße z. b. am 5. mai. ja"]]],
    [0x405, "dvor\u030Ca\u0301k no\u00ADvy\u0301 50 µg", [[4, "Dvor\u030Ca\u0301k No\u00ADvy\u0301 50 µg"]]], // words with accents and hyphens of their own
    [0x409, "o’neill’s i’ll don't l’œuvre", [[4, "O’Neill’s I’ll Don't L’Œuvre"]]],
    [0x407, "ﬁlm ﬂug", [[4, "Film Flug"], [3, "FILM FLUG"]]]]) {
    letters.Text = written;
    letters.LanguageID = language;
    for (const [kind, expected] of changes) {
        letters.ChangeCase(kind);
        same(letters.Text, expected, "letters of " + language);
    }
}
foreign.Delete();
box.TextFrame.TextRange.AddPeriods();
same(box.TextFrame.TextRange.Text, "zero one two three.", "text with a period");
box.TextFrame.TextRange.RemovePeriods();
// A range holds what was put into it, so that the next call changes that
const kept = box.TextFrame.TextRange;
kept.AddPeriods();
kept.RemovePeriods();
same(kept.Text, "zero one two three", "text without its period");
kept.InsertDateTime(1, 0);
kept.Text = "zero one two three";
same(box.TextFrame.TextRange.Text, "zero one two three", "text in place of a date");
box.TextFrame.TextRange.InsertAfter(" #").Characters(2).InsertSlideNumber();
same([box.TextFrame.TextRange.Text, box.TextFrame.TextRange.Length], "zero one two three 1,20", "text with a field");
box.TextFrame.TextRange.Characters(1, 5).Delete();
same(box.TextFrame.TextRange.Text, "one two three 1", "text with a part deleted");

// What is added goes on where the last one ended; places between letters are no letters.
const list = slide.Shapes.AddTextbox(1, 0, 0, 300).TextFrame.TextRange;
list.Text = "Contents\r";
for (const line of ["one", "two"])
    list.InsertAfter(line + "\r");
list.InsertBefore("The ");
same(JSON.stringify(list.Text), JSON.stringify("The Contents\rone\rtwo\r"), "text that grew");
list.Text = "";
same(list.Text, "", "text that was emptied");
list.Text = "Slide ";
list.Characters(4, 0).InsertAfter("X");
list.Characters(99, 0).InsertAfter("!");
same(slide.Shapes(slide.Shapes.Count).TextFrame.TextRange.Text, "SliXde !", "text with letters in between");
{
    // What takes the place of a part lies in the text around it.
    const whole = slide.Shapes(slide.Shapes.Count).TextFrame.TextRange;
    whole.Text = "hello world";
    whole.Characters(1, 5).InsertSlideNumber();
    whole.Characters(3, 5).InsertSlideNumber();
    same(whole.Text, "1 1", "text with fields in place of its words");
}
list.ParagraphFormat.SpaceAfter = 6;
same([list.ParagraphFormat.LineRuleAfter, list.ParagraphFormat.SpaceAfter], "0,6", "space of a text that said nothing about it");
{
    const other = Application.Presentations.Add(0), own = other.Slides.Add(1, vyLayoutText).Shapes(2).TextFrame.TextRange, design = other.SlideMaster.Shapes(2).TextFrame.TextRange.ParagraphFormat;
    own.Text = "one";
    design.LineRuleAfter = true;
    design.SpaceAfter = 0;
    own.ParagraphFormat.SpaceAfter = 6;
    same([own.ParagraphFormat.LineRuleAfter, own.ParagraphFormat.SpaceAfter], "0,6", "space where the design says no lines");
    own.ParagraphFormat.LineRuleAfter = true;
    own.ParagraphFormat.SpaceAfter = 0;
    own.ParagraphFormat.SpaceAfter = 1;
    same([own.ParagraphFormat.LineRuleAfter, own.ParagraphFormat.SpaceAfter], "-1,1", "lines that were asked for");
    other.Close();
}
slide.Shapes(slide.Shapes.Count).Delete();

// Who had the whole text has the whole new one, whoever wrote it, and also after undoing and redoing
const note = slide.Shapes.AddTextbox(1, 0, 0, 300), noteText = note.TextFrame.TextRange, noteFont = noteText.Font;
for (const [now, next] of [["", "abc"], ["abc", "d"], ["d", "one two"], ["one two", "one\rtwo\rthree"]]) {
    note.TextFrame2.TextRange.Text = next;
    same(noteText.Text, next, "text behind “" + now + "”");
    noteFont.Bold = -3;
    same(note.TextFrame.TextRange.Font.Bold, noteFont.Bold, "format of “" + next + "”");
    deck.Undo();
    deck.Undo();
    same(noteText.Text, now, "text after undoing");
    deck.Redo();
    same(noteText.Text, next, "text after redoing");
}
noteText.Text = "one";
const opening = noteText.Paragraphs(1);
note.TextFrame2.TextRange.InsertAfter("\rtwo\rthree");
same(opening.Text, "one", "paragraph that was the only one");
note.TextFrame2.TextRange.Paragraphs(2).ParagraphFormat.Alignment = 2;
same([1, 2, 3].map(i => note.TextFrame.TextRange.Paragraphs(i).ParagraphFormat.Alignment), "1,2,1", "alignments");
note.TextFrame.TextRange.Paragraphs(2).Text = "new two\r";
same([1, 2, 3].map(i => note.TextFrame.TextRange.Paragraphs(i).ParagraphFormat.Alignment), "1,2,1", "alignments beside a paragraph that was written anew");
const noteBullet = noteText.ParagraphFormat.Bullet;
same([41, 44].map(style => (noteBullet.Style = style, noteBullet.Style)), "41,44", "Thai numbers");
fails(() => noteBullet.Style = 35, "numbers that no file can keep");
note.Delete();

// Several shapes at once
const all = slide.Shapes.Range([1, 2]).TextFrame.TextRange;
all.Font.Color.RGB = 0x800000;
same([slide.Shapes(1).TextFrame.TextRange.Font.Color.RGB, text.Font.Color.RGB, all.Count], [0x800000, 0x800000, 2], "colour of several texts");

// Formats of a master are those of its slides
const heading = slide.Master.Shapes.Title.TextFrame.TextRange, title = slide.Shapes(1).TextFrame.TextRange;
heading.Font.Size = 33;
heading.ParagraphFormat.Alignment = 3;
same([title.Font.Size, title.ParagraphFormat.Alignment], "33,3", "title that follows its master");

for (const action of [() => owners.font.Size = "big", () => owners.font.BaselineOffset = 2, 
    () => owners.text.IndentLevel = 0, () => text.ChangeCase(9), () => owners.paragraph2.LeftIndent = -5,
    () => owners.bullet.Picture("/nothing/here.png")])
    fails(action, action);

// New words look like those that they replace, whatever an unseen line's end before them looks like
const below = slide.Shapes.AddTextbox(1, 10, 480, 100, 50), word = below.TextFrame.TextRange;
word.Text = "\vWord";
word.Characters(2, 4).Font.Color.RGB = 255;
word.Text = "New";
same(word.Font.Color.RGB, 255, "colour of the new word");
below.Delete();

// A bar that would fit its text keeps its size until there is one
const bar = slide.Shapes.AddShape(1, 10, 480, 100, 50);
bar.TextFrame.AutoSize = 1;
bar.TextFrame.TextRange.Font.Size = 10;
same(bar.Height, 50, "height of an empty bar");
bar.TextFrame.TextRange.Text = "Word";
same(bar.Height < 50, true, "fitted to its word");
bar.Delete();

// Texts of slides that nobody sees are fitted, too
const unseen = deck.Slides.Add(deck.Slides.Count + 1, 12).Shapes.AddTextbox(1, 10, 10, 200, 20);
unseen.TextFrame.TextRange.Text = "many words that break into lines ".repeat(4);
unseen.TextFrame.TextRange.Font.Name = "Liberation Mono";
const tall = unseen.Height;
deck.Fonts.Replace("Liberation Mono", "Liberation Sans Narrow");
same(unseen.Height < tall, true, "height of a text in a narrower font");
deck.Slides(deck.Slides.Count).Delete();

// On a label and a poster new texts are as large as those of tables, on other slides as everywhere
for (const [width, height, size] of [[297.6, 209.8, 7], [2384, 3370, 59.6], [960, 540, 18]]) {
  const paper = Application.Presentations.Add(0), page = paper.Slides.Add(1, 1).Shapes;
  paper.PageSetup.SlideWidth = width;
  paper.PageSetup.SlideHeight = height;
  const made = [page.AddTextbox(1, 10, 10, 90, 20), page.AddShape(1, 10, 50, 50, 50), page.AddTable(1, 1).Table.Cell(1, 1).Shape];
  for (const shape of made) {
    shape.TextFrame.TextRange.Text = "Inv. 17";
    same(shape.TextFrame.TextRange.Font.Size, size, `size of letters on a page of ${width} points`);
  }
  paper.Close();
}

// The file keeps all of it
const state = owners => cases.map(([name, member]) => member + " " + rounded(owners[name][member])).join("\n");
const before = state(owners);
deck.SaveAs(file);
deck.Close();
const again = Application.Presentations.Open(file), read = again.Slides(1).Shapes(2);
same(state(ownersOf(read)), before, "texts in the file");
same(read.TextFrame.TextRange.Paragraphs(3).ParagraphFormat.Bullet.StartValue, 7, "numbering in the file");
again.Close();
fails(() => read.TextFrame.TextRange.Text, "a text of a closed presentation");

// A master decides whether texts shrink, also those that did so before they were saved
const verses = Application.Presentations.Add(0);
verses.Slides.Add(1, vyLayoutText).Shapes(2).TextFrame.TextRange.Text = Array(20).fill("A verse").join("\r");
same(verses.Slides(1).Shapes(2).TextFrame2.AutoSize, 2, "a long text shrinks");
verses.SaveAs(file);
verses.Close();
const reopened = Application.Presentations.Open(file), verse = reopened.Slides(1).Shapes(2);
same(verse.TextFrame2.AutoSize, 2, "a long text in the file");
reopened.SlideMaster.Shapes(2).TextFrame2.AutoSize = 0;
same(verse.TextFrame2.AutoSize, 0, "a long text whose master lets it run over");
same(verse.TextFrame.TextRange.BoundHeight > verse.Height, true, "letters of their full size");
reopened.Close();
print("texts written, undone, saved and found again");
