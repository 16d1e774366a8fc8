// Slides in ranges, sections and designs, and what belongs to them. Argument: a folder to write to.
const names = deck => [...deck.Slides].map(slide => slide.Name).join("");
function make(count) {
    const deck = Application.Presentations.Add(0);
    for (let i = 0; i < count; ++i)
        deck.Slides.Add(i + 1, i ? vyLayoutObject : vyLayoutTitle).Name = "ABCDEFGHIJ"[i];
    return deck;
}

// Ranges: slides as one
const deck = make(6), slides = deck.Slides;
const moves = [ // which, where to, what it gives
    [[5, 2], 1, "BEACDF"], [[1, 2], 4, "ACDBEF"], ["F", 3, "ACFDBE"], [[1, 3], 6, "CDBEAF"], [[5, 6], 5, "CDBEAF"] ];
for (const [which, to, expected] of moves) {
    slides.Range(which).MoveTo(to);
    same(names(deck), expected, "order after moving " + which + " to " + to);
}
fails(() => slides.Range(1).MoveTo(7), "moving behind the end");
fails(() => slides.Range([1, "Z"]), "a range with a slide that isn't there");
same(slides.Range().Layout, -2, "layout of different slides");
same(slides.Range(["C", "D"]).Layout, vyLayoutObject, "layout of equal slides");
slides.Range(["C", "D"]).DisplayMasterShapes = false;
same(slides.Range(["D", "E"]).DisplayMasterShapes, -2, "flag of different slides");
fails(() => slides.Range([1, 2]).Name, "the name of two slides");
const copies = slides.Range(["D", "A"]).Duplicate();
same([copies.Count, copies.Item(1).SlideIndex, slides.Count], "2,6,8", "copies behind the last one");
copies.Delete();
same(names(deck), "CDBEAF", "slides without the copies");
fails(() => copies.Item(1).Name, "the name of a deleted slide");

// Sections: each slide lies in one, in the order of the slides
const sections = deck.SectionProperties;
function check(expected, what) {
    const list = [];
    for (let i = 1, first = 1; i <= sections.Count; first += sections.SlidesCount(i), ++i) {
        list.push(sections.Name(i) + sections.SlidesCount(i));
        same(sections.FirstSlide(i), sections.SlidesCount(i) ? first : -1, "first slide of section " + i + " after " + what);
    }
    same(list.join(" ") + " " + names(deck), expected, "sections after " + what);
}
sections.AddBeforeSlide(3, "two");
sections.Rename(1, "one");
check("one2 two4 CDBEAF", "the first cut");
sections.AddBeforeSlide(5, "three");
sections.AddSection(4, "none");
check("one2 two2 three2 none0 CDBEAF", "more of them");
sections.Move(1, 3);
check("two2 three2 one2 none0 BEAFCD", "moving one to the right");
sections.Move(3, 1);
check("one2 two2 three2 none0 CDBEAF", "moving it back");
slides("C").MoveTo(4);
check("one1 two3 three2 none0 DBECAF", "moving a slide");
slides.Add(2, vyLayoutBlank).Name = "N";
check("one2 two3 three2 none0 DNBECAF", "a new slide");
slides("N").Delete();
fails(() => sections.Delete(1, false), "slides without a section to join");
sections.Delete(2, false);
check("one4 three2 none0 DBECAF", "joining two");
sections.Delete(2, true);
check("one4 none0 DBEC", "deleting slides with their section");
fails(() => sections.Name(3), "a section that isn't there");

// Designs and layouts
const design = deck.Designs.Add("Mine"), master = design.SlideMaster;
same([deck.Designs.Add("Mine").Name, design.Index, deck.Designs.Count], "1_Mine,2,3", "new designs");
fails(() => deck.Designs(1).Name = "Mine", "two designs of one name");
master.ColorScheme.Colors(5).RGB = 0x3366CC;
const title = slides("D").CustomLayout.Name;
slides.Range(["D", "B"]).Design = design;
same([slides("D").Design.Name, slides("D").CustomLayout.Name], ["Mine", title], "design and layout of a slide");
same(slides("D").ColorScheme.Colors(5).RGB, 0x3366CC, "colour of the new design");
fails(() => slides.Range().Master, "one master of different slides");
const layout = master.CustomLayouts.Add(2);
layout.Name = "Wide";
same([master.CustomLayouts("Wide").Index, layout.Design.Name], "2,Mine", "new layout");
slides.AddSlide(1, layout).Name = "W";
same(slides("W").CustomLayout.Name, "Wide", "layout of a new slide");
fails(() => layout.Delete(), "deleting a layout that a slide follows");
design.Delete();
same([slides("W").Design.Index, deck.Designs.Count], "1,2", "slides of a deleted design");
deck.Designs(2).Delete();
fails(() => deck.Designs(1).Delete(), "deleting the last design");

// Titles turn, flip and take their form with their master's, until they are changed themselves
const turned = make(3), above = turned.SlideMaster.Shapes(1), below = turned.Slides(2).Shapes(1);
above.Rotation = 30;
above.AutoShapeType = 5;
same([below.Rotation, below.AutoShapeType, below.Adjustments.Count], "30,5,1", "what a title takes from its master");
below.IncrementRotation(5);
above.Rotation = 50;
same([below.Rotation, turned.Slides(3).Shapes(1).Rotation], "35,50", "a title turned further");
const ofMasters = turned.SlideMaster.Shapes;
same(ofMasters(ofMasters.Count).TextFrame.TextRange.Text, "<#>", "the number on a master, whichever slide was painted");
turned.Saved = true;
turned.Close();

// What lies on a slide
const slide = slides("D");
const footer = slides.Range(["D", "B"]).HeadersFooters.Footer;
footer.Visible = true;
footer.Text = "below";
slides("B").HeadersFooters.Footer.Visible = false;
same([slide.HeadersFooters.Footer.Text, footer.Visible], "below,-2", "footer");
const date = slide.HeadersFooters.DateAndTime;
date.Visible = true;
date.Format = 3;
same([date.UseFormat, date.Format], "-1,3", "date that follows the clock");
date.UseFormat = false;
same([date.UseFormat, date.Text.length > 0], "0,true", "date that stays");
slide.NotesPage.Shapes.Placeholders(2).TextFrame.TextRange.Text = "say this";
const comment = slide.Comments.Add(10, 20.5, "Ann Other", "AO", "fine");
slide.Comments.Add(0, 0, "", "", "mine");
same([comment.Left, comment.Top, comment.AuthorIndex, slide.Comments.Count], "10,20.5,1,2", "comment");
const box = slide.Shapes.AddShape(1, 10, 10, 50, 50);
box.ActionSettings(1).Hyperlink.Address = "https://example.org/";
same([slide.Hyperlinks.Count, slide.Hyperlinks(1).Address], "1,https://example.org/", "link");
const words = slides("B").Shapes(2).TextFrame.TextRange;
words.Text = "read this page or that";
words.Characters(6, 9).ActionSettings(1).Hyperlink.Address = "https://example.org/a";
words.Characters(11, 4).ActionSettings(1).Hyperlink.Address = "https://example.org/b";
const links = page => [...page.Hyperlinks].map(link => link.TextToDisplay + link.Address.slice(-1)).join("|");
same(links(slides("B")), "this a|pageb", "links in a text");
const twin = slides("B").Duplicate().Item(1);
twin.Hyperlinks(1).Address = "https://example.org/c";
same([links(slides("B")), links(twin)], "this a|pageb,this c|pageb", "links of a copy");
twin.Hyperlinks(1).Delete();
same(links(twin), "pageb", "links after deleting one");
twin.Delete();
slide.SlideShowTransition.EntryEffect = 3849;
slide.SlideShowTransition.AdvanceTime = 2.5;
slide.SlideShowTransition.AdvanceOnTime = true;

// Fonts and themes
words.Font.Name = "Courier New";
const theme = deck.Designs(1).SlideMaster.Theme.ThemeColorScheme;
const heading = slide.Shapes(1).TextFrame.TextRange.Font, usual = heading.Name;
deck.Fonts.Replace("Courier New", "Liberation Mono");
deck.Fonts.Replace(usual, "Liberation Serif");
same([words.Font.Name, heading.Name], "Liberation Mono,Liberation Serif", "replaced fonts");
deck.Fonts.Replace("Noto Sans CJK SC", "Noto Serif CJK SC"); // Chinese letters have it from the theme
deck.Fonts.Replace("Courier New", "Arial"); // which nothing has any more
const bodies = deck.Designs(1).SlideMaster.TextStyles(3).Levels;
bodies(1).Font.Color.RGB = 0x010203;
bodies(1).Font.Size = 19;
same([words.Font.Color.RGB, words.Font.Size, bodies.Count], [0x010203, 19, 5], "text that follows its master");
const styles = deck.Designs(1).SlideMaster.TextStyles, usualBox = slide.Shapes.AddTextbox(1, 0, 0, 200, 30).TextFrame.TextRange;
usualBox.Text = "plain";
styles(1).Levels(1).Font.Size = 33;
styles(1).Levels(1).ParagraphFormat.Alignment = 3;
same([styles(1).Levels.Count, styles(1).Levels(1).Font.Size, usualBox.Font.Size, usualBox.ParagraphFormat.Alignment], [9, 33, 33, 3], "text boxes that follow the style of plain text");
styles(1).Levels(1).Font.Name = "Courier New";
deck.Fonts.Replace("Courier New", "DejaVu Sans");
same([styles(1).Levels(1).Font.Name, usualBox.Font.Name], ["DejaVu Sans", "DejaVu Sans"], "font of plain text");
deck.Designs(1).SlideMaster.Shapes.Title.Delete();
styles(2).Levels(1).Font.Size = 51;
same([styles(2).Levels(1).Font.Size, heading.Size], [51, 51], "titles without one on their master");
theme.Colors(6).RGB = 0x112233;
same([theme.Count, theme.Colors(6).RGB, slide.ColorScheme.Colors(6).RGB], [12, 0x112233, 0x112233], "colour of a theme");

// Sizes
const setup = deck.PageSetup;
setup.SlideSize = 1;
same([setup.SlideWidth, setup.SlideHeight, setup.SlideOrientation], "720,540,1", "4:3");
setup.SlideOrientation = 2;
same([setup.SlideWidth, setup.SlideHeight, setup.SlideSize], "540,720,7", "upright slides");
setup.SlideWidth = 100000;
same(Math.round(setup.SlideWidth * 20), 80628, "the widest slide");
setup.SlideSize = 101;
same([setup.SlideWidth, setup.SlideHeight], "960,540", "16:9");
fails(() => setup.SlideSize = 1000, "a size that nobody knows");

// All of it is there again when the file is opened, and in a presentation that takes slides from it
const file = arguments[0] + "/slides.pptx";
deck.SaveAs(file);
deck.Close();
fails(() => slide.Name, "a slide of a closed presentation");
fails(() => design.Name, "a design of a closed presentation");
const receiver = make(2);
same([receiver.Slides.InsertFromFile(file, 2, 2, 3), names(receiver)], "2,ADBB", "slides from a file");
fails(() => receiver.Slides.InsertFromFile(file, 2, 3, 99), "slides that the file doesn't have");
fails(() => receiver.Slides.InsertFromFile(file + "x", 1), "a missing file");
fails(() => receiver.Slides.InsertFromFile(file + ".docx", 1), "a missing outline");
for (const found of [Application.Presentations.Open(file, "", "", 0, 0, 0).Slides("D"), receiver.Slides(2)]) {
    same(found.HeadersFooters.Footer.Text, "below", "footer in the file");
    same(found.NotesPage.Shapes.Placeholders(2).TextFrame.TextRange.Text, "say this", "notes in the file");
    same(found.SlideShowTransition.AdvanceTime, 2.5, "transition in the file");
    same([found.Hyperlinks.Count, found.Comments.Count, found.Comments.Count && found.Comments(1).Author], "1,2,Ann Other", "links and comments in the file");
}
const own = receiver.Designs(1).SlideMaster.Theme.ThemeColorScheme;
own.Load(file);
same(own.Colors(6).RGB, 0x112233, "colours of a file");
fails(() => own.Load("/nowhere.thmx"), "colours of a missing file");
receiver.ApplyTemplate(file);
same([receiver.Designs.Count, receiver.Slides(1).CustomLayout.Name], "1,Title Slide", "template");
const seenDesign = receiver.Designs(1).Name;
for (const [name, text] of [["note.txt", "One"], ["page.html", "<h1>One</h1>"]]) {
    writeFile(arguments[0] + "/" + name, text);
    fails(() => receiver.ApplyTemplate(arguments[0] + "/" + name), "a design in " + name);
}
same([receiver.Designs.Count, receiver.Designs(1).Name], [1, seenDesign], "designs after files without any");

// Templates leave nothing behind of themselves, and one that is there already doesn't come again
const templates = ["one", "two"].map(name => {
    const deck = Application.Presentations.Add(0), path = arguments[0] + "/" + name + ".pptx";
    deck.Slides.Add(1, vyLayoutTitle);
    deck.SlideMaster.Shapes.AddShape(1, name == "one" ? 10 : 50, 10, 20, 20).Name = "Logo of " + name;
    deck.SaveAs(path);
    return path;
});
const dressed = Application.Presentations.Add(0);
dressed.Slides.Add(1, vyLayoutTitle);
const plain = dressed.SlideMaster.Shapes.Count;
for (const path of [templates[0], templates[1], templates[0], templates[0]]) dressed.ApplyTemplate(path);
same([dressed.Designs.Count, dressed.SlideMaster.Shapes.Count], [1, plain + 1], "designs and shapes after three templates");
same(dressed.SlideMaster.Shapes(dressed.SlideMaster.Shapes.Count).Name, "Logo of one", "logo");

// What people drew on a master stays with another design, and moves as before
const ours = Application.Presentations.Add(0);
ours.Slides.Add(1, vyLayoutTitle);
const steps = ours.SlideMaster.Shapes.AddTextbox(1, 10, 10, 200, 90);
steps.TextFrame.TextRange.Text = "one\rtwo";
steps.ConvertTextToSmartArt(Application.SmartArtLayouts(1));
const badge = ours.SlideMaster.Shapes.AddShape(1, 10, 10, 20, 20);
badge.Name = "Badge";
ours.SlideMaster.TimeLine.MainSequence.AddEffect(badge, 10, 0, 3);
const front = ours.Slides(1).CustomLayout;
front.Shapes(2).Delete();
front.Shapes.AddShape(1, 10, 10, 20, 20).Name = "Seal";
const more = ours.SlideMaster.CustomLayouts(2);
more.Shapes.AddPlaceholder(2, 500, 10, 100, 40);
const priced = ours.Slides.AddSlide(2, more);
ours.ApplyTemplate(templates[0]);
same([...ours.SlideMaster.Shapes].filter(shape => shape.HasSmartArt).length, 1, "diagram made of a master's text");
same([...ours.SlideMaster.TimeLine.MainSequence].map(effect => effect.Shape.Name), "Badge", "animation on a master");
same([...ours.Slides(1).CustomLayout.Shapes].some(shape => shape.Name === "Seal"), true, "shape of a layout without its subtitle");
same([priced.Shapes(3).Left, priced.Shapes(3).Width], [500, 100], "place that somebody added to a layout");

// ... also on the title slide, though its layout in the new design hides what the master shows, and only once
const marked = Application.Presentations.Add(0), hiding = Application.Presentations.Add(0);
marked.Slides.Add(1, vyLayoutTitle);
marked.SlideMaster.Shapes.AddShape(1, 10, 10, 20, 20).Name = "Mark";
hiding.SlideMaster.CustomLayouts(1).DisplayMasterShapes = false;
hiding.SaveAs(arguments[0] + "/hiding.pptx");
for (const [template, expected] of [["hiding", "1,1"], ["one", "1,0"]]) {
    marked.ApplyTemplate(arguments[0] + "/" + template + ".pptx");
    const marksOn = page => [...page.Shapes].filter(shape => shape.Name === "Mark").length;
    same([marksOn(marked.SlideMaster), marksOn(marked.Slides(1).CustomLayout)], expected, "marks on master and title layout with template " + template);
}

// Titles keep off what people placed beside them, whichever designs come one after the other
const [centred, aside, larger] = [[2, 44], [1, 44], [2, 48]].map(([alignment, size], i) => {
    const deck = Application.Presentations.Add(0), text = deck.SlideMaster.Shapes(1).TextFrame.TextRange;
    [text.ParagraphFormat.Alignment, text.Font.Size] = [alignment, size];
    deck.SlideMaster.Shapes(2).TextFrame.TextRange.Font.Size = size / 2;
    deck.SaveAs(arguments[0] + "/titles" + i + ".pptx");
    return deck.FullName;
});
const sponsored = Application.Presentations.Open(centred, "", "", 0, 0, 0), printed = sponsored.Slides.Add(1, vyLayoutTitleOnly).Shapes(1);
printed.TextFrame.TextRange.Text = "Results";
const [left, right] = (words => [words.BoundLeft - 3, words.BoundLeft + words.BoundWidth + 3])(printed.TextFrame.TextRange);
for (const x of [80, left - 100, right])
    sponsored.Slides(1).Shapes.AddShape(1, x, printed.Top, 100, printed.Height);
const list = sponsored.Slides.Add(2, vyLayoutText).Shapes(2);
list.TextFrame.TextRange.Text = "One\rTwo";
list.Left += 5;
sponsored.Slides(2).Shapes.AddShape(1, list.TextFrame.TextRange.BoundLeft + list.TextFrame.TextRange.BoundWidth + 1, list.Top, 100, list.Height);
const [listWidth, listHeight] = [list.Width, list.Height];
for (const design of [aside, larger, aside, larger, centred]) {
    sponsored.ApplyTemplate(design);
    const words = printed.TextFrame.TextRange;
    same([words.BoundLeft >= left, words.BoundLeft + words.BoundWidth <= right], "true,true", "title between two logos with " + design);
    same([list.Width, list.Height], [listWidth, listHeight], "place of a list beside a logo with " + design);
}

// Texts look as before when their layout loses their place, and Reset doesn't lay them on others
const orphaned = Application.Presentations.Add(), two = orphaned.SlideMaster.CustomLayouts(4);
two.Shapes(3).TextFrame.TextRange.Font.Size = 13;
const columns = orphaned.Slides.AddSlide(1, two), column = columns.Shapes(3);
for (const shape of columns.Shapes)
    shape.TextFrame.TextRange.Text = "words";
const lies = () => [column.Left, column.Width, column.TextFrame.TextRange.Font.Size].map(Math.round);
const there = lies();
two.Shapes(3).Delete();
same(lies(), there, "text whose layout lost its place");
columns.Select();
runCommand("ResetSlide");
same(lies(), there, "text without a place after Reset");
two.Shapes.AddPlaceholder(7, 20, 300, 150, 90);
columns.CustomLayout = two;
same(lies(), [20, 150, 24], "text that has a place again");
const compared = orphaned.Slides.AddSlide(2, orphaned.SlideMaster.CustomLayouts(5));
for (const shape of compared.Shapes)
    shape.TextFrame.TextRange.Text = "words";
const caption = compared.Shapes(4).TextFrame;
compared.CustomLayout.Shapes(4).Fill.ForeColor.RGB = 0x800000;
compared.Shapes(2).Fill.ForeColor.RGB = 0x008000;
const looksLike = () => [caption.TextRange.Font.Size, caption.TextRange.Font.Bold, caption.TextRange.ParagraphFormat.Bullet.Visible, caption.VerticalAnchor];
const captionWas = looksLike();
for (const number of [2, 7, 5]) {
    compared.CustomLayout = orphaned.SlideMaster.CustomLayouts(number);
    same(looksLike(), captionWas, "heading on layout " + number);
}
compared.CustomLayout.Shapes(4).Fill.Visible = false;
same([2, 4].map(number => compared.Shapes(number).Fill.Visible), [-1, 0], "boxes of a slide and of its layout");
// Charts and tables find their own places again
const report = orphaned.SlideMaster.CustomLayouts.Add(1);
[9, 8, 12].forEach((kind, i) => report.Shapes.AddPlaceholder(kind, 10 + 300 * i, 100, 250, 200));
const figures = orphaned.Slides.AddSlide(3, report), chart = figures.Shapes.AddChart(51), table = figures.Shapes.AddTable(2, 2);
for (const layout of [two, report]) {
    figures.CustomLayout = layout;
    same([chart.Left, table.Left].map(Math.round), layout === report ? [310, 610] : [66, 20], "places of chart and table");
}
orphaned.Saved = true;
orphaned.Close();

// Layouts for chapters, made by copying one, stay as many as they were
const book = Application.Presentations.Add();
book.Slides.AddSlide(1, book.SlideMaster.CustomLayouts(2));
for (const name of ["Red", "Blue"]) {
    const window = book.Windows(1);
    window.ViewType = 9;
    window.ViewType = 2;
    book.SlideMaster.CustomLayouts(2).Select();
    runCommand("DuplicateLayout");
    const chapter = book.SlideMaster.CustomLayouts(3);
    chapter.Name = name;
    chapter.Shapes.AddShape(1, 0, 0, 960, 30).Name = name + " bar";
    book.Slides.AddSlide(book.Slides.Count + 1, chapter);
}
book.ApplyTemplate(templates[0]);
same([...book.Slides].map(slide => [...slide.CustomLayout.Shapes].filter(shape => shape.Type !== 14).map(shape => shape.Name).join("+")),
    ["", "Red bar", "Blue bar"], "what lies on the layouts of chapters");
book.Saved = true;
book.Close();

// A slide with a colour of its own, also in its file
dressed.Slides.Add(2, vyLayoutTitle);
const accents = deck => [1, 2].map(n => deck.Slides(n).ColorScheme.Colors(5).RGB);
const before = accents(dressed)[0];
dressed.Slides(2).ColorScheme.Colors(5).RGB = 255;
same(accents(dressed), [before, 255], "colours of two slides");
dressed.SaveAs(arguments[0] + "/dressed.pptx");
same(accents(Application.Presentations.Open(arguments[0] + "/dressed.pptx", "", "", 0, 0, 0)), [before, 255], "colours in the file");
const alike = Application.Presentations.Add(0).Slides;
same([alike.Add(1, 1), alike.Add(2, 32), alike.Add(3, 2), alike.Add(4, 32)].map(slide => slide.CustomLayout.Index), [1, 2, 2, 2],
    "layouts like those of the slides before");
// Layouts by their old types, designs of other presentations
const other = Application.Presentations.Add(0);
other.Slides.Add(1, vyLayoutTitle);
other.SlideMaster.Name = "Guest";
const home = make(2), moved = home.Slides(1);
moved.Layout = vyLayoutText;
same(moved.Layout, vyLayoutObject, "layout that stands for an old one");
moved.Design = other.Slides(1).Design;
home.Slides(2).Design = other.Slides(1).Design;
same([moved.Design.Name, home.Designs.Count], "Guest,2", "design of another presentation, taken twice");
other.Close();

// What commands do with ranges, also between presentations
const work = make(5), guest = make(1);
guest.SlideMaster.Name = "Guest";
guest.SlideMaster.ColorScheme.Colors(5).RGB = 0x112233;
same([work.Slides.FindBySlideID(work.Slides(2).SlideID).Name, work.Slides.FindBySlideID(99999)], ["B", null], "slides by their numbers");
same([...work.Slides.Range([3, 2]).GetSortedRange()].map(slide => slide.Name), "B,C", "range in order");
same([work.Slides.Range([3, 2]).DuplicateTo(guest, 0).Count, names(guest), guest.Designs.Count], [2, "BCA", 2], "copies with their design");
work.Slides.Range([3, 2]).DuplicateTo(guest, 3, false);
same([names(guest), guest.Designs.Count, guest.Slides(5).Design.Name], ["BCABC", 2, "Guest"], "copies that fit in");
fails(() => work.Slides.Range(1).DuplicateTo(guest, 9), "copies behind the end");
work.SectionProperties.AddBeforeSlide(4, "two");
const inSections = () => work.SectionProperties.SlidesCount(1) + names(work);
const sectionMoves = [ // range, call, what it gives
    [[1, 5], range => range.MoveToSectionAt(2), "2BCADE"], [[5, 4], range => range.MoveToSectionAt(1, true), "4BCDEA"],
    [[5, 1], range => range.MoveSectionEntriesAfter(work.Slides("D").SlideID), "5CDBAE"] ];
for (const [which, move, expected] of sectionMoves) {
    move(work.Slides.Range(which));
    same(inSections(), expected, "sections after moving " + which);
}
work.Slides.Range([1, 2]).ApplyThemeColors(guest.Slides("A").ThemeColorScheme);
same([1, 2, 3].map(n => work.Slides(n).ColorScheme.Colors(5).RGB == 0x112233), "true,true,false", "colours for some slides");
const copy = work.Slides(3).ColorScheme.Clone();
copy.Colors(5).RGB = 7;
same([copy.IsEqual(work.Slides(3).ColorScheme), work.Slides(3).ColorScheme.Colors(5).RGB != 7], "false,true", "a copy of colours");

// Plain words on a design keep their colour where others are yellow, and the design comes once
const plainly = make(1), gaudy = make(1), motto = plainly.SlideMaster.Shapes.AddTextbox(1, 0, 0, 200, 30);
motto.Name = "Motto";
motto.TextFrame.TextRange.Text = "since 1900";
const ink = motto.TextFrame.TextRange.Font.Color.RGB;
gaudy.SlideMaster.TextStyles(1).Levels(1).Font.Color.RGB = 0x00FFFF;
for (const position of [1, 2]) {
    plainly.Slides.Range(1).DuplicateTo(gaudy, position, true);
    same([gaudy.Designs.Count, gaudy.Slides(position + 1).Design.SlideMaster.Shapes("Motto").TextFrame.TextRange.Font.Color.RGB], [2, ink], "words on a copied design");
}

// The look of a master for another one, copies of masters and layouts
const bright = work.Designs.Add("Bright").SlideMaster, first = work.Designs(1).SlideMaster;
bright.Background.Fill.ForeColor.RGB = 0xFF00;
bright.ColorScheme.Colors(6).RGB = 9;
bright.PickUpFormat();
first.ApplyFormat();
same([first.Background.Fill.ForeColor.RGB, first.ColorScheme.Colors(6).RGB, first.Name != "Bright"], [0xFF00, 9, true], "look of a master");
const masters = work.Designs.GeneralMasterRange(), third = work.Designs.GeneralMasterRange(3);
same([masters.allMasters, masters.hasLayout, masters.canDelete, third.allLayouts], "false,true,false,true", "kinds of masters");
fails(() => work.Designs.GeneralMasterRange([1, 3]).Delete(), "deleting a master and a layout at once");
same([third.duplicateAt().MasterBaseIndex, work.Designs.MasterRange(2).duplicateAt(0).Index], [4, 1], "copies of masters");
work.Designs(2).saveAsTemplate(arguments[0] + "/one.potx");
const taken = work.Designs.MasterRange(2).applyDesignTemplate(arguments[0] + "/two.pptx");
same([...work.Slides].every(slide => slide.Design.Name == taken.Name), true, "template for the slides of a master");

// Notes pages follow their master when the paper is turned
const talk = make(1), imageOf = page => [...page.Shapes].find(shape => shape.Name.startsWith("Slide Image"));
const placeOf = page => { const image = imageOf(page); return [image.Left, image.Top, image.Width, image.Height].map(Math.round); };
const paper = talk.PageSetup;
paper.NotesOrientation = 3 - paper.NotesOrientation;
same(placeOf(talk.Slides(1).NotesPage), placeOf(talk.NotesMaster), "picture of the slide on turned notes");

// Links follow slides that move and get another title
const pages = make(3), place = pages.Slides(1).Shapes.AddShape(1, 0, 0, 50, 50).ActionSettings(1).Hyperlink;
place.SubAddress = "2";
pages.Slides(2).MoveTo(3);
same(place.SubAddress.split(",")[1], 3, "number of a linked slide that moved");
const action = pages.Slides(1).Shapes(pages.Slides(1).Shapes.Count).ActionSettings(1);
pages.SlideShowSettings.NamedSlideShows.Add("Tour", [pages.Slides(2).SlideID]);
action.Action = 10;
action.SlideShowName = "Tour";
same(place.SubAddress, pages.Slides(2).SlideID + ",2,Tour", "place of a custom show");
place.Address = "https://example.org/";
place.SubAddress = "-1,-1,LAST";
same([action.Action, place.Address], "4,", "the last slide after a web page");

// Footers lie where each design has them, also when the slide comes back to an earlier one
const signed = make(2), low = signed.Slides(2), footers = [...low.CustomLayout.Shapes].filter(shape => /Footer|Number/.test(shape.Name));
low.HeadersFooters.Footer.Visible = low.HeadersFooters.SlideNumber.Visible = true;
const ends = () => [...low.Shapes].filter(shape => /Footer|Number/.test(shape.Name)).map(shape => Math.round(shape.Top));
const old = low.Design, given = ends(), high = signed.Designs.Clone(old);
[...high.SlideMaster.CustomLayouts].forEach(layout => [...layout.Shapes].filter(shape => /Footer|Number/.test(shape.Name)).forEach(shape => shape.Top = 7));
low.Design = high;
same([footers.length, ends()], "2,7,7", "footers in another design");
low.Design = old;
same(ends(), given, "footers in the old design again");

// Long texts shrink where a layout gives them less room, and boxes grow with the letters of another design
const long = make(2), full = long.Slides(2), points = full.Shapes(2), note = full.Shapes.AddTextbox(1, 700, 300, 150, 20);
points.TextFrame.TextRange.Text = Array(9).fill("A point that needs a line of its own and says all that there is to say").join("\r");
note.TextFrame.TextRange.Text = "A box that is as high as its text";
const isInside = shape => shape.TextFrame.TextRange.BoundHeight <= shape.Height;
full.CustomLayout = long.SlideMaster.CustomLayouts(4);
same([points.Width < 500, isInside(points)], "true,true", "a long text in half of a slide");
const lines = note.Height, wide = kind => `<a:${kind}Font><a:latin typeface="Liberation Mono"/><a:ea typeface=""/><a:cs typeface=""/></a:${kind}Font>`;
writeFile(arguments[0] + "/wide.xml", `<a:fontScheme xmlns:a="http://schemas.openxmlformats.org/drawingml/2006/main" name="W">${wide("major")}${wide("minor")}</a:fontScheme>`);
const broad = make(1);
broad.SlideMaster.Theme.ThemeFontScheme.Load(arguments[0] + "/wide.xml");
broad.SaveCopyAs(arguments[0] + "/wide.pptx");
full.ApplyTemplate(arguments[0] + "/wide.pptx");
same([note.Height > lines, isInside(points), isInside(note)], "true,true,true", "texts with wide letters");
long.Undo();
same(note.Height, lines, "box after undoing");
full.CustomLayout = long.SlideMaster.CustomLayouts(2);
long.PageSetup.SetSlideDimensions(600, 540, 0);
same([points.Width < 600, isInside(points)], "true,true", "a long text on a narrow slide");
const room = points.TextFrame.TextRange.BoundHeight, plan = full.Master.Shapes(2);
for (const change of [() => plan.TextFrame.TextRange.Paragraphs(1).InsertAfter("!"), () => plan.TextFrame.TextRange.Font.Size = 40, () => plan.Height /= 2]) {
    change();
    same(isInside(points), true, "a long text after " + change);
    long.Undo();
    same(points.TextFrame.TextRange.BoundHeight, room, "a long text after undoing " + change);
}

const followed = make(2);
followed.Slides.Range().HeadersFooters.Footer.Visible = true;
followed.Designs(1).SlideMaster.HeadersFooters.Footer.Visible = false;
same(followed.Slides(2).HeadersFooters.Footer.Visible, 0, "a footer that the master, which has none itself, takes away");
const prompt = followed.SlideMaster.Shapes(1).TextFrame.TextRange;
prompt.LanguageID = 1031;
same(prompt.LanguageID, 1031, "the language of a master's text");
// On a layout without a place for it nothing shows, and loops over all slides go on.
for (const shape of [...followed.Slides(1).CustomLayout.Shapes])
    shape.PlaceholderFormat.Type === 15 && shape.Delete();
followed.Slides(2).Layout = vyLayoutBlank;
for (const page of followed.Slides)
    page.HeadersFooters.Footer.Text = "ours";
same([...followed.Slides].map(page => page.HeadersFooters.Footer.Visible), "0,-1", "footers of all slides");
same(followed.Slides(2).HeadersFooters.Footer.Text, "ours", "a footer that shows with its text");
followed.Close();

// A design that doesn't say what its layouts are for: their places tell, and what it lacks is made.
const untold = Application.Presentations.Add(0), layouts = untold.SlideMaster.CustomLayouts;
layouts.Add(1).Name = "Ours"; // with a title
for (let i = layouts.Count; i; --i)
    layouts(i).Name !== "Ours" && layouts(i).Delete();
same([untold.Slides.Add(1, vyLayoutTitleOnly).CustomLayout.Name, untold.Slides.Add(2, vyLayoutText).Shapes.Count, layouts.Count], "Ours,2,2", "slides of a design without kinds of layouts");
untold.Close();

// What the master says beside the number is said wherever nobody wrote something else.
{
    const deck = make(3), master = deck.SlideMaster, number = page => [...page.Shapes].find(shape => /Number/.test(shape.Name));
    const texts = () => [master.CustomLayouts(1), master.CustomLayouts(2), ...deck.Slides]
        .map(page => number(page) ? number(page).TextFrame.TextRange.Text : "-").join();
    [1, 2].forEach(i => deck.Slides(i).HeadersFooters.SlideNumber.Visible = true);
    number(master.CustomLayouts(1)).TextFrame.TextRange.InsertBefore("p. ");
    number(deck.Slides(2)).TextFrame.TextRange.Font.Color.RGB = 255;
    const before = texts();
    number(master).TextFrame.TextRange.InsertAfter(" / 3");
    deck.Slides(3).HeadersFooters.SlideNumber.Visible = true;
    same(texts(), "p. <#>,<#> / 3,p. 1,2 / 3,3 / 3", "numbers with the master's words");
    same(number(deck.Slides(2)).TextFrame.TextRange.Font.Color.RGB, 255, "their own colour");
    deck.Undo();
    deck.Undo();
    same(texts(), before, "numbers after undo");
}

print("slides, sections, designs: fine");

// White words of a dark page can be read on a white one; on a dark box, and where a picture is dark, they stay white
for (const isDrawn of [false, true]) {
    const dark = Application.Presentations.Add(0), slide = dark.Slides.Add(1, vyLayoutText), file = arguments[0] + "/dark.pptx", white = 0xFFFFFF;
    const ground = isDrawn ? dark.SlideMaster.Shapes.AddShape(1, 0, 0, 960, 540) : dark.SlideMaster.Background;
    ground.Fill.Solid();
    ground.Fill.ForeColor.RGB = 0x330000;
    slide.Shapes(1).TextFrame.TextRange.Text = "Title";
    writeFile(arguments[0] + "/half.svg", `<svg xmlns="http://www.w3.org/2000/svg" width="960" height="540"><rect x="480" width="480" height="540" fill="#003"/></svg>`);
    slide.Shapes.AddPicture(arguments[0] + "/half.svg", false, true, 0, 0, 960, 540);
    const texts = [slide.Shapes(1), slide.Shapes.AddTextbox(1, 20, 450, 200, 30), slide.Shapes.AddShape(1, 200, 400, 200, 60),
        slide.Shapes.AddTextbox(1, 700, 450, 200, 30), slide.Shapes.AddTextbox(1, 20, 350, 200, 30), slide.Shapes.AddTextbox(1, 20, 300, 200, 30)];
    for (const shape of texts) {
        shape.TextFrame.TextRange.Text = "White";
        shape.TextFrame.TextRange.Font.Color.RGB = white;
    }
    texts[2].Fill.ForeColor.RGB = 0x330000;
    const label = slide.Shapes.AddShape(1, 600, 100, 200, 60);
    label.Name = "Label";
    label.Fill.ForeColor.RGB = white;
    dark.SlideMaster.Theme.ThemeColorScheme.Colors(4).RGB = 0;
    label.TextFrame.TextRange.Text = "Black";
    label.TextFrame.TextRange.Font.Color.ObjectThemeColor = 16;
    const pale = slide.Shapes.AddShape(1, 600, 200, 200, 60); // on the light design
    pale.Name = "Pale";
    pale.Fill.ForeColor.ObjectThemeColor = 16;
    pale.TextFrame.TextRange.Text = "White";
    pale.TextFrame.TextRange.Font.Color.RGB = white;
    slide.Shapes.Range(texts.slice(4).map(shape => shape.Name)).Group();
    dark.SaveCopyAs(file);
    const light = Application.Presentations.Add(0);
    light.Slides.Add(1, vyLayoutText);
    light.SaveCopyAs(arguments[0] + "/light.pptx");
    light.Slides.InsertFromFile(file, 2);
    slide.Copy();
    light.Slides.Paste(3);
    const pages = { inserted: light.Slides(2), pasted: light.Slides(3) };
    if (!isDrawn) { // a ground that people drew goes along
        dark.ApplyTemplate(arguments[0] + "/light.pptx");
        pages["with another template"] = slide;
    }
    for (const [how, page] of Object.entries(pages)) {
        const label = page.Shapes("Label");
        same(label.TextFrame.TextRange.Font.Color.RGB, 0, "the label's black on a slide " + how);
        const pale = page.Shapes("Pale");
        same(pale.TextFrame.TextRange.Font.Color.RGB === white, false, "white words on a box that became pale");
        [label, pale].forEach(shape => shape.Delete());
        same([...page.Shapes].flatMap(shape => shape.Type === 6 ? [...shape.GroupItems] : [shape]).filter(shape => shape.HasTextFrame && shape.TextFrame.HasText)
            .map(shape => shape.TextFrame.TextRange.Font.Color.RGB === white), [false, false, true, true, false, false], "white words on a slide " + how);
    }
    light.Close();
    dark.Close();
}

// ... and so are white lines, frames, arrows, formulas and bullets; text that grew out of its place keeps its size
{
    const [dark, light] = [1, 2].map(() => Application.Presentations.Add(0)), slide = dark.Slides.Add(1, vyLayoutText), white = 0xFFFFFF;
    dark.SlideMaster.Background.Fill.Solid();
    dark.SlideMaster.Background.Fill.ForeColor.RGB = 0x330000;
    writeFile(arguments[0] + "/formula.svg", `<svg xmlns="http://www.w3.org/2000/svg" width="90" height="30"><path d="M5 25L45 5L85 25" stroke="#fff" stroke-width="4" fill="none"/></svg>`);
    const drawn = {
        Line: slide.Shapes.AddLine(500, 20, 600, 20), Frame: slide.Shapes.AddShape(1, 500, 30, 100, 50), Arrow: slide.Shapes.AddShape(33, 500, 100, 100, 50),
        Panel: slide.Shapes.AddShape(1, 700, 20, 200, 200), Rule: slide.Shapes.AddLine(720, 100, 880, 100),
        Formula: slide.Shapes.AddPicture(arguments[0] + "/formula.svg", false, true, 500, 200, 90, 30) };
    for (const [name, shape] of Object.entries(drawn)) {
        shape.Name = name;
        if (name !== "Formula")
            shape.Line.ForeColor.RGB = white;
    }
    drawn.Frame.Fill.Visible = false;
    drawn.Arrow.Fill.ForeColor.RGB = white;
    drawn.Panel.Fill.ForeColor.RGB = 0x800000;
    const frame = slide.Shapes.AddTable(1, 2, 20, 400, 200, 40), cells = [1, 2].map(column => frame.Table.Cell(1, column));
    frame.Name = "Table";
    frame.Table.ApplyStyle("{2D5ABB26-0587-4C30-8999-92F81FD0307C}"); // without fills
    cells[1].Shape.Fill.ForeColor.RGB = 0x800000;
    for (const cell of cells) {
        cell.Shape.TextFrame.TextRange.Text = "Cell";
        cell.Shape.TextFrame.TextRange.Font.Color.RGB = white;
        cell.Borders(1).ForeColor.RGB = white;
    }
    const grown = slide.Shapes(2), words = grown.TextFrame.TextRange;
    words.Text = "One\r\r\rTwo";
    words.ParagraphFormat.Bullet.UseTextColor = false;
    words.ParagraphFormat.Bullet.Font.Color.RGB = white;
    words.Font.Color.RGB = white;
    grown.Height = 60;
    grown.TextFrame.AutoSize = 0;
    const height = words.BoundHeight, title = slide.Shapes(1).TextFrame.TextRange;
    slide.CustomLayout.Shapes(1).TextFrame.TextRange.Font.Size = 66;
    title.Text = "One size";
    title.Characters(1, 3).Font.Size = 60;
    slide.Copy();
    light.Slides.Paste(1);
    dark.ApplyTemplate(arguments[0] + "/light.pptx");
    for (const page of [light.Slides(1), slide]) {
        const isWhite = name => page.Shapes(name).Line.ForeColor.RGB === white;
        same(Object.keys(drawn).filter(name => name !== "Formula" && isWhite(name)), "Panel,Rule", "white lines");
        same([1, 2].map(column => page.Shapes("Table").Table.Cell(1, column)).flatMap(cell => [cell.Borders(1).ForeColor.RGB === white,
            cell.Shape.TextFrame.TextRange.Font.Color.RGB === white]), "false,false,true,true", "white lines and words of a table");
        same(page.Shapes("Arrow").Fill.ForeColor.RGB === white, false, "white arrow");
        same(page.Shapes(1).TextFrame.TextRange.Runs().Count, 1, "sizes in a title");
        same(page.Shapes(2).TextFrame.TextRange.BoundHeight, height, "height of text that grew");
        same(page.Shapes(2).TextFrame.TextRange.ParagraphFormat.Bullet.Font.Color.RGB === white, false, "white bullet");
        [...page.Shapes].filter(shape => shape.Name !== "Formula").forEach(shape => shape.Delete());
        page.Export(arguments[0] + "/formula.xpm", "XPM", 960, 540);
        same(/c #[01]/.test(readFile(arguments[0] + "/formula.xpm")), true, "dark formula");
    }
    light.Close();
    dark.Close();
}

// Black is there to be read. Colours that somebody chose stay while they are seen well, and what was faint before stays faint
{
    const [light, brown] = [1, 2].map(() => Application.Presentations.Add(0)), slide = light.Slides.Add(1, vyLayoutTitleOnly);
    const inks = { Black: 0, Slate: 0x543E33, Red: 0x0000C0, Faint: 0xC8C8C8 }, rgb = (r, g, b) => r + 256 * g + 65536 * b;
    brown.SlideMaster.Background.Fill.Solid();
    brown.SlideMaster.Background.Fill.ForeColor.RGB = rgb(0x5A, 0x2E, 0x26);
    for (const [name, ink] of Object.entries(inks)) {
        const box = slide.Shapes.AddTextbox(1, 20, 100, 200, 30);
        box.Name = name;
        box.TextFrame.TextRange.Text = name;
        box.TextFrame.TextRange.Font.Color.RGB = ink;
    }
    brown.SlideMaster.Theme.ThemeColorScheme.Colors(1).RGB = 0xFFFFFF;
    const fading = slide.Shapes.AddTextbox(1, 20, 200, 200, 30);
    fading.Name = "Fading";
    fading.TextFrame.TextRange.Text = "On red that fades to white";
    fading.Fill.ForeColor.RGB = 0x3030F0;
    fading.Fill.BackColor.RGB = 0xFFFFFF;
    fading.Fill.TwoColorGradient(1, 1);
    const bar = slide.Shapes.AddShape(1, 500, 300, 300, 30), agenda = slide.Shapes.AddTextbox(1, 500, 300, 300, 90);
    bar.Fill.ForeColor.RGB = rgb(0xFF, 0xF0, 0xD0);
    agenda.Name = "Agenda";
    agenda.TextFrame.TextRange.Text = "Now\rLater\rIn the end";
    slide.Copy();
    brown.Slides.Paste(1);
    same(Object.entries(inks).filter(([name, ink]) => brown.Slides(1).Shapes(name).TextFrame.TextRange.Font.Color.RGB !== ink).map(([name]) => name), "Black,Slate,Red", "inks on brown");
    same([...brown.Slides(1).Shapes("Agenda").TextFrame.TextRange.Paragraphs()].map(line => line.Font.Color.RGB === 0xFFFFFF), "false,true,true", "points on a bar and beside it");
    same(brown.Slides(1).Shapes("Fading").TextFrame.TextRange.Font.Color.RGB === 0xFFFFFF, false, "white words on what fades to white");
    light.Close();
    brown.Close();
}

// Slides from elsewhere are numbered like all others, whatever layout and number they bring along
{
    const [deck, other] = [1, 2].map(() => Application.Presentations.Add(0)), file = arguments[0] + "/numbered.pptx";
    const number = page => [...page.Shapes].find(shape => shape.Type === 14 && shape.PlaceholderFormat.Type === 13);
    const words = shape => shape.TextFrame.TextRange;
    deck.Slides.Add(1, vyLayoutBlank);
    words(number(deck.SlideMaster)).InsertAfter(" of 5");
    const own = other.SlideMaster.CustomLayouts.Add(1);
    own.Name = "Mine";
    Object.assign(number(own), { Left: 0, Top: 0 });
    other.Slides.AddSlide(1, own);
    other.Slides.Add(2, vyLayoutText).HeadersFooters.SlideNumber.Visible = true;
    words(number(other.Slides(2))).InsertBefore("Page ");
    other.SaveCopyAs(file);
    deck.Slides.InsertFromFile(file, 1, 1, 2);
    other.Slides.Range([1, 2]).Copy();
    deck.Slides.Paste(4);
    deck.SlideMaster.HeadersFooters.SlideNumber.Visible = true;
    const numbers = [...deck.Slides].map(number), place = shape => [shape.Left, shape.Top].map(Math.round);
    same(numbers.map(shape => words(shape).Text), [1, 2, 3, 4, 5].map(i => i + " of 5"), "numbers of slides from elsewhere");
    same(numbers.map(place), numbers.map(() => place(number(deck.SlideMaster))), "their places");
    other.Close();
    deck.Close();
}

// Titles of old slides are as bright as a new template's own, but for those on a ground of their own that is as bright
{
    const [old, bright] = [2, 1].map(make), titles = () => [1, 2, 3].map(i => old.Slides(i).Shapes(1).TextFrame.TextRange.Font.Color.RGB);
    bright.SlideMaster.Theme.ThemeColorScheme.Colors(3).RGB = 0x00A0F0;
    bright.SaveAs(arguments[0] + "/bright.potx");
    old.Slides(1).Shapes(1).TextFrame.TextRange.Text = "Old";
    old.Slides(2).Shapes(1).TextFrame.TextRange.Text = "On orange";
    old.Slides(2).FollowMasterBackground = false;
    old.Slides(2).Background.Fill.ForeColor.RGB = 0x10B0FF;
    old.ApplyTemplate(bright.FullName);
    old.Slides.Add(1, 2).Shapes(1).TextFrame.TextRange.Text = "New";
    same(titles().map(color => color === 0x00A0F0), "true,true,false", "titles in a template's bright colour");
    old.Close();
    bright.Close();
}

// Texts that shrink to fit still do under a template whose own don't
{
    const [deck, plain] = [1, 1].map(make), body = deck.Slides(1).Shapes(2);
    body.TextFrame.TextRange.Text = Array(30).fill("One more line").join("\r");
    [plain.SlideMaster, ...plain.SlideMaster.CustomLayouts].forEach(page => [...page.Shapes].filter(shape => shape.HasTextFrame).forEach(shape => shape.TextFrame2.AutoSize = 0));
    plain.SaveAs(arguments[0] + "/no autofit.potx");
    deck.ApplyTemplate(plain.FullName);
    same([deck.Slides(1).Shapes(2).TextFrame2.AutoSize, deck.SlideMaster.Shapes(2).TextFrame2.AutoSize], "2,0", "texts that shrink");
    deck.Close();
    plain.Close();
}

// Texts that no layout arranges stay side by side, also where one lies just where the old master has its text
{
    const [old, next] = [1, 1].map(count => make(count)), slide = old.Slides.AddSlide(1, old.SlideMaster.CustomLayouts(5)), body = old.SlideMaster.Shapes(2);
    [...slide.Shapes].forEach(shape => shape.TextFrame.TextRange.Text = "words");
    slide.CustomLayout = old.SlideMaster.CustomLayouts(7);
    const first = slide.Shapes(2);
    for (const shape of [body, first])
        Object.assign(shape, { Left: 66, Top: 130, Width: 400, Height: 50 });
    first.TextFrame.VerticalAnchor = 4;
    next.SaveAs(arguments[0] + "/next.potx");
    old.ApplyTemplate(next.FullName);
    same(Math.round(first.Height), 50, "one of several texts under a new template");
    old.Close();
    next.Close();
}

// A question leads to its own answer, however both are copied.
{
    const quiz = Application.Presentations.Add(), slides = quiz.Slides;
    for (let i = 1; i < 4; i++)
        slides.Add(i, 12);
    for (const to of [2, 3])
        Object.assign(slides(1).Shapes.AddShape(1, 100, 100 * to, 200, 80).ActionSettings(1), { Action: 7 }).Hyperlink.SubAddress = String(to);
    for (const copy of [() => slides.Range([1, 2]).Duplicate(), () => runCommand("DuplicateSlide"), () => runCommand("Duplicate")]) {
        quiz.Windows(1).ViewType = 7;
        slides.Range([1, 2]).Select();
        copy();
        const places = [...slides(3).Shapes].map(shape => shape.ActionSettings(1).Hyperlink.SubAddress.split(",")[1]);
        same(places, [4, slides.Count], "slides that copied buttons lead to");
    }
    // The custom show behind a button comes along.
    quiz.SlideShowSettings.NamedSlideShows.Add("Help", [slides(2).SlideID, slides(3).SlideID]);
    Object.assign(slides(1).Shapes(1).ActionSettings(1), { Action: 10, SlideShowName: "Help" });
    quiz.SaveAs(arguments[0] + "/quiz.pptx");
    slides.Range([1, 2, 3]).Copy();
    let isFirst = true;
    for (const take of [(lessons, at) => lessons.Slides.Paste(at), (lessons, at) => lessons.Slides.InsertFromFile(quiz.FullName, at, 1, 3)]) {
        const lessons = make(1);
        take(lessons, 2);
        const help = lessons.SlideShowSettings.NamedSlideShows, click = lessons.Slides(2).Shapes(1).ActionSettings(1);
        same([click.Action, click.SlideShowName, help.Count && help(1).Count], "10,Help,2", "custom show of copied slides");
        same(help(1).SlideID(2), lessons.Slides(4).SlideID, "its last slide");
        take(lessons, 5);
        same([help.Count, help(2).SlideID(2), lessons.Slides(5).Shapes(1).ActionSettings(1).SlideShowName], [2, lessons.Slides(7).SlideID, "Help 2"], "another show of that name");
        // A newer version takes the place of the slide in its show, and in links; its button finds the show again.
        const title = lessons.Slides.Add(1, vyLayoutTitleOnly);
        title.Shapes(1).TextFrame.TextRange.Text = "Answer";
        help(1).AddSlideID(1, title.SlideID);
        lessons.SaveCopyAs(arguments[0] + "/lessons.pptx");
        lessons.Slides.InsertFromFile(arguments[0] + "/lessons.pptx", 1, 1, 1);
        lessons.Slides(2).Delete();
        same(help(1).SlideID(1), lessons.Slides(1).SlideID, "newer version of a slide in a custom show");
        // Also where somebody gave it another title.
        const signs = lessons.Slides(1).Shapes, copy = arguments[0] + "/night.pptx";
        [1, 2, 3].forEach(n => signs.AddShape(7, 100 * n, 300, 50, 50));
        lessons.SaveCopyAs(copy);
        const night = Application.Presentations.Open(copy);
        night.Slides(1).Shapes(1).TextFrame.TextRange.Text = "Answer at 5 m";
        night.Save();
        night.Slides(1).Copy();
        night.Close();
        isFirst ? lessons.Slides.Paste(1) : lessons.Slides.InsertFromFile(copy, 1, 1, 1);
        isFirst = false;
        lessons.Slides(2).Delete();
        same(help(1).SlideID(1), lessons.Slides(1).SlideID, "newer version with another title");
        // A stranger's slide of the same title is none.
        const stranger = make(1), text = deck => Object.assign(deck.Slides.Add(1, vyLayoutText).Shapes(1).TextFrame.TextRange, { Text: "Overview" });
        text(lessons), text(stranger);
        lessons.Slides(1).Shapes(2).TextFrame.TextRange.Text = "Where the wind comes from";
        stranger.Slides(1).Shapes(2).TextFrame.TextRange.Text = "Prices of last year";
        help(1).AddSlideID(1, lessons.Slides(1).SlideID);
        stranger.Slides(1).Copy();
        lessons.Slides.Paste(2);
        const theirs = lessons.Slides(2).SlideID;
        lessons.Slides(1).Delete();
        same([...Array(help(1).Count).keys()].some(i => help(1).SlideID(i + 1) === theirs), false, "a stranger's slide in a custom show");
        stranger.Close();
        lessons.Close();
    }
    // Slides duplicated with all of the show have one of their own; others lead to the same one.
    const doubled = [numbers => slides.Range(numbers).Duplicate(), numbers => (slides.Range(numbers).Copy(), slides.Paste())];
    for (const [copy, numbers, name] of [[0, [1, 2], "Help"], [0, [1, 2, 3], "Help 2"], [1, [1, 2], "Help"], [1, [1, 2, 3], "Help 3"]]) {
        const last = slides(3).SlideID, copies = doubled[copy](numbers), shows = quiz.SlideShowSettings.NamedSlideShows;
        same([copies.Item(1), slides(1)].map(slide => slide.Shapes(1).ActionSettings(1).SlideShowName), [name, "Help"], "shows of copies");
        same(shows(name).SlideID(2), numbers.length < 3 ? last : copies.Item(3).SlideID, "their last slide");
        copies.Delete();
    }
    quiz.Close();
}

// Words beside something that people placed don't slip below it.
const beside = Application.Presentations.Add(0).Slides.Add(1, vyLayoutTwoObjects), said = beside.Shapes.Placeholders(3);
said.TextFrame.TextRange.Text = "Beside the picture";
const rightHalf = said.Left;
beside.Shapes.AddShape(1, 40, 130, rightHalf - 45, 300);
for (const type of [vyLayoutObject, vyLayoutTwoObjects]) {
    beside.Layout = type;
    same(said.Left, rightHalf, "words beside a shape in layout " + type);
}

// Photos that were cropped in their place go where that goes, also in another design.
{
    const album = Application.Presentations.Add(), page = album.Slides.Add(1, vyLayoutTwoObjects);
    page.Export(arguments[0] + "/wide.png", "png", 160, 90);
    runCommand("InsertPictureFromFile", arguments[0] + "/wide.png");
    const photo = [...page.Shapes].find(shape => !shape.HasTextFrame), place = page.CustomLayout.Shapes(2);
    photo.Select();
    runCommand("PictureScaleCrop", 101);
    const size = photo.Width, left = photo.Left;
    place.Left += 50;
    same([photo.Width, photo.Left].map(Math.round), [size, left + 50].map(Math.round), "photo in a place that moved");
}

// In some designs the title lies above the text, and so comes behind it.
{
    const deck = Application.Presentations.Add(0), usual = deck.Slides.Add(1, vyLayoutObject).CustomLayout;
    usual.Shapes.Title.ZOrder(0);
    writeFile(arguments[0] + "/talk.txt", "First\n\tone\n\ttwo\n");
    deck.Slides.InsertFromFile(arguments[0] + "/talk.txt", 1);
    same([...deck.Slides(1).Shapes.Placeholders].slice(0, 2).map(shape => shape.TextFrame.TextRange.Text).sort(), ["First", "one\rtwo"], "slide of an outline");
}

// The first line was centred by hand: where another design would put the others below a shape, they stand where they stood.
{
    const from = Application.Presentations.Add(0), to = Application.Presentations.Add(0), place = from.Slides.Add(1, vyLayoutObject).Shapes(2), list = place.TextFrame.TextRange;
    from.Slides(1).Shapes.AddShape(1, place.Left + place.Width * 0.8, place.Top, place.Width * 0.2, place.Height);
    list.Text = "Bees\nfly\nfar";
    list.Paragraphs(1).ParagraphFormat.Alignment = 2;
    to.Slides.Add(1, vyLayoutObject).CustomLayout.Shapes(2).TextFrame.TextRange.ParagraphFormat.Alignment = 3;
    from.Slides(1).Copy();
    const moved = to.Slides.Paste(1).Item(1).Shapes(2).TextFrame.TextRange;
    same([1, 2, 3].map(line => moved.Paragraphs(line).ParagraphFormat.Alignment), [2, 1, 1], "lines in another design");
}

// Generated presentations may have a master without places, and one empty layout: pasted titles keep theirs, and outlines get some.
{
    const from = make(2), bare = Application.Presentations.Add(0), title = from.Slides(2).Shapes.Title, master = bare.SlideMaster;
    title.TextFrame.TextRange.Text = "Overview";
    bare.Slides.Add(1, vyLayoutBlank);
    for (const layout of [...master.CustomLayouts].filter(layout => layout.Name != bare.Slides(1).CustomLayout.Name))
        layout.Delete();
    for (const place of [...master.Shapes].reverse())
        place.Delete();
    from.Slides(2).Copy();
    const pasted = bare.Slides.Paste(1).Item(1).Shapes.Title;
    same([pasted.Left, pasted.Width].map(Math.round), [title.Left, title.Width].map(Math.round), "title on a bare master");
    bare.Slides.InsertFromFile(arguments[0] + "/talk.txt", 2);
    same(bare.Slides(2).Shapes.Title.TextFrame.TextRange.Text, "First", "outline on a bare master");
}
