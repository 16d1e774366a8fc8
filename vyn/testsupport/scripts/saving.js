// What scripts set is there again after saving and opening. Argument: a folder to write to.
const click = (deck, shape) => deck.Slides(1).Shapes(shape).ActionSettings(1);
const words = deck => deck.Slides(1).Shapes(2).TextFrame.TextRange.Characters(2, 2).ActionSettings(1);
let oval = "";
const kept = { // what: the value, how it is set, how it is read
    // First: what lies on slides changes with it.
    "the kind of slide size": [3, (deck, v) => deck.PageSetup.SlideSize = v, deck => deck.PageSetup.SlideSize],
    "a slide's tag": ["v", (deck, v) => deck.Slides(1).Tags.Add("K", v), deck => deck.Slides(1).Tags.Item("K")],
    "the tag of its copy": ["v", deck => deck.Slides(1).Duplicate(), deck => deck.Slides(2).Tags.Item("K")],
    "a master's tag": ["m", (deck, v) => deck.SlideMaster.Tags.Add("M", v), deck => deck.SlideMaster.Tags.Item("M")],
    "a master's transition": [769, (deck, v) => deck.SlideMaster.SlideShowTransition.EntryEffect = v, deck => deck.SlideMaster.SlideShowTransition.EntryEffect],
    "the background of notes": ["0,255", deck => { const page = deck.Slides(1).NotesPage; page.FollowMasterBackground = 0; page.Background.Fill.Solid(); page.Background.Fill.ForeColor.RGB = 255; },
        deck => [deck.Slides(1).NotesPage.FollowMasterBackground, deck.Slides(1).NotesPage.Background.Fill.ForeColor.RGB]],
    "the format of a date": [true, deck => deck.Slides(1).Shapes(1).TextFrame.TextRange.InsertDateTime(7, -1),
        deck => /^[A-Z][a-z]+-\d\d$/.test(deck.Slides(1).Shapes(1).TextFrame.TextRange.Text)],
    "embossed letters": [-1, (deck, v) => deck.Slides(1).Shapes(1).TextFrame.TextRange.Font.Emboss = v, deck => deck.Slides(1).Shapes(1).TextFrame.TextRange.Font.Emboss],
    "extra colours": ["2,255,4660", deck => [4660, 255].forEach(color => deck.ExtraColors.Add(color)),
        deck => [deck.ExtraColors.Count, deck.ExtraColors(1), deck.ExtraColors(2)]],
    "a program to run": ["/usr/bin/x y", (deck, v) => { click(deck, 1).Action = 9; click(deck, 1).Run = v; },
        deck => click(deck, 1).Run],
    "a shape that lights up without an action": [-1, (deck, v) => deck.Slides(1).Shapes(1).ActionSettings(2).AnimateAction = v,
        deck => deck.Slides(1).Shapes(1).ActionSettings(2).AnimateAction],
    "words on a deep shape": ["deep,3", deck => { deck.Slides(1).Shapes(2).TextFrame.TextRange.Text = "deep"; deck.Slides(1).Shapes(2).ThreeD.BevelTopType = 3; },
        deck => [deck.Slides(1).Shapes(2).TextFrame.TextRange.Text, deck.Slides(1).Shapes(2).ThreeD.BevelTopType]],
    "the footer of handouts": ["page", (deck, v) => deck.HandoutMaster.HeadersFooters.Footer.Text = v, deck => deck.HandoutMaster.HeadersFooters.Footer.Text],
    "an empty place for a chart": [2, deck => deck.Slides.Add(deck.Slides.Count + 1, 8), deck => deck.Slides(deck.Slides.Count).Shapes.Count],
    "how to print": [2, (deck, v) => deck.PrintOptions.PrintColorType = v, deck => deck.PrintOptions.PrintColorType],
    "where text will stand in a shape that has none": [2, deck => deck.Slides(1).Shapes.AddShape(1, 400, 10, 100, 50).Name = "empty",
        deck => deck.Slides(1).Shapes("empty").TextFrame.TextRange.ParagraphFormat.Alignment],
    "the look of an embedded object": ["20,10,6", deck => { const object = deck.Slides(1).Shapes.AddOLEObject(400, 200, 120, 90, "PowerPoint.Show.12");
        [object.Name, object.Glow.Radius, object.ThreeD.Depth, object.PictureFormat.CropLeft] = ["object", 20, 10, 6]; },
        deck => { const object = deck.Slides(1).Shapes("object"); return [object.Glow.Radius, object.ThreeD.Depth, object.PictureFormat.CropLeft].map(Math.round); }],
    "the theme's colour in an icon": [6, (deck, v) => {
        writeFile(arguments[0] + "/icon.svg", "<svg xmlns='http://www.w3.org/2000/svg' width='90' height='60'><path fill='#000' d='M0 0h90v60h-90z'/></svg>");
        const icon = deck.Slides(1).Shapes.AddPicture(arguments[0] + "/icon.svg", 0, -1, 600, 300);
        icon.Name = "icon", icon.Fill.ForeColor.ObjectThemeColor = v;
    }, deck => deck.Slides(1).Shapes("icon").Fill.ForeColor.ObjectThemeColor],
    "a slide's name": ["Intro", (deck, v) => deck.Slides(1).Name = v, deck => deck.Slides(1).Name],
    "a slide's own colours": [4660, (deck, v) => deck.Slides(1).ThemeColorScheme.Colors(7).RGB = v, deck => deck.Slides(1).ThemeColorScheme.Colors(7).RGB],
    "the look of a link": ["255,65280,0", deck => { const link = words(deck).Hyperlink; link.Address = "http://a.example/"; link.HlinkColor = 255; link.FolHlinkColor = 65280; link.HlinkUnderline = 0; },
        deck => [words(deck).Hyperlink.HlinkColor, words(deck).Hyperlink.FolHlinkColor, words(deck).Hyperlink.HlinkUnderline]],
    "a file with # in its name": ["", deck => words(deck).Hyperlink.Address = "/tmp/Letter #2 (50%).pdf", deck => words(deck).Hyperlink.SubAddress],
    "the tip of a link": ["tip", (deck, v) => words(deck).Hyperlink.ScreenTip = v, deck => words(deck).Hyperlink.ScreenTip],
    "the place of a comment": ["30,40", deck => deck.Slides(1).Comments.Add(30, 40, "Ann", "A", "?"),
        deck => [deck.Slides(1).Comments(1).Left, deck.Slides(1).Comments(1).Top]],
    "the size of notes": ["12,n", deck => deck.Slides(1).NotesPage.Shapes(2).TextFrame.TextRange.Text = "n",
        deck => { const text = deck.Slides(1).NotesPage.Shapes(2).TextFrame.TextRange; return [text.Font.Size, text.Text]; }],
    "a page for notes that has none yet": ["60,20,-1", deck => {
        const page = deck.Slides(deck.Slides.Count).NotesPage;
        page.Shapes(1).Left = 60, page.Shapes(2).Top = 20, page.HeadersFooters.Footer.Visible = -1;
    }, deck => { const page = deck.Slides(deck.Slides.Count).NotesPage; return [page.Shapes(1).Left, page.Shapes(2).Top, page.HeadersFooters.Footer.Visible]; }],
    "titles of shapes": ["one,both", deck => {
        const names = [10, 80].map(left => deck.Slides(1).Shapes.AddShape(9, left, 400, 50, 50).Name), pair = deck.Slides(1).Shapes.Range(names).Group();
        pair.GroupItems(1).Title = "one", pair.Title = "both", pair.Name = "pair";
    }, deck => { const pair = deck.Slides(1).Shapes("pair"); return [pair.GroupItems(1).Title, pair.Title]; }],
    "the look of a group": ["255,30,true", deck => {
        const members = [10, 80].map(left => deck.Slides(1).Shapes.AddShape(9, left, 300, 50, 50).Name);
        const group = deck.Slides(1).Shapes.Range(members).Group();
        oval = members[0], group.Name = "group", group.Fill.ForeColor.RGB = 255, group.ThreeD.RotationX = 30;
    }, deck => { const group = deck.Slides(1).Shapes("group"); return [group.GroupItems(1).Fill.ForeColor.RGB, group.ThreeD.RotationX, group.GroupItems(1).Name == oval]; }],
    "the cut of a linked sound": ["100,50", deck => {
        const sound = deck.Slides(1).Shapes.AddMediaObject(Application.Service("{9FAD2E47-05F3-4AB3-8585-1EA6C4858C02}").Item(1).Path, true, false);
        sound.Name = "linked", sound.MediaFormat.StartPoint = 100, sound.MediaFormat.FadeInDuration = 50;
    }, deck => { const format = deck.Slides(1).Shapes("linked").MediaFormat; return [format.StartPoint, format.FadeInDuration]; }],
    "a sound without an action": ["applause.wav", (deck, v) => deck.Slides(1).Shapes(1).ActionSettings(2).SoundEffect.Name = v,
        deck => deck.Slides(1).Shapes(1).ActionSettings(2).SoundEffect.Name],
    "a show that has another name than when its link was made": ["new,new", deck => {
        const over = deck.Slides(1).Shapes(2).ActionSettings(2);
        const show = deck.SlideShowSettings.NamedSlideShows.Add("old", [deck.Slides(1).SlideID]);
        over.SlideShowName = "old", over.Action = 10, show.Name = "new";
    }, deck => { const over = deck.Slides(1).Shapes(2).ActionSettings(2); return [over.SlideShowName, over.Hyperlink.SubAddress.split(",")[2]]; }],
    "a show with a slide that comes several times": [3, deck => deck.SlideShowSettings.NamedSlideShows.Add("round", Array(3).fill(deck.Slides(1).SlideID)),
        deck => deck.SlideShowSettings.NamedSlideShows("round").Count],
    "a jump to the end": [4, deck => click(deck, 2).Hyperlink.SubAddress = "-1,-1,LAST", deck => click(deck, 2).Action]
};
const path = arguments[0] + "/kept.pptx";
const deck = Application.Presentations.Add(0);
deck.Slides.Add(1, vyLayoutBlank);
for (const left of [10, 200])
    deck.Slides(1).Shapes.AddShape(1, left, 10, 100, 50);
for (const [value, set] of Object.values(kept))
    set(deck, value);
deck.SaveAs(path);
deck.SaveCopyAs(arguments[0] + "/kept.ppt");
deck.Close();
for (const ending of [".ppt", ".pptx"]) {
    const again = Application.Presentations.Open(arguments[0] + "/kept" + ending);
    for (const [what, [value, , read]] of Object.entries(kept)) {
        if (ending === ".pptx" || what !== "extra colours") // old files have no place for them
            same(read(again), value, what + " in " + ending);
    }
}
const again = Application.ActivePresentation;

// Exports leave the presentation where it is.
for (const name of ["pages.pdf", "text.txt", "pictures.png", "page.html"])
    again.SaveAs(arguments[0] + "/" + name);
same(again.FullName, path, "name after exports");

// So do documents: what stands in lists.
const talk = Application.Presentations.Add(0), said = talk.Slides.Add(1, vyLayoutObject);
said.Shapes(1).TextFrame.TextRange.Text = "Plan";
said.Shapes(2).TextFrame.TextRange.Text = "first\rdeeper";
said.Shapes(2).TextFrame.TextRange.Paragraphs(2).IndentLevel = 2;
talk.SaveCopyAs(arguments[0] + "/words.docx");
const document = Application.Presentations.Open(arguments[0] + "/words.docx"), reread = document.Slides(1), points = reread.Shapes(2).TextFrame.TextRange;
same([reread.Shapes(1).TextFrame.TextRange.Text, points.Text, points.Paragraphs(2).IndentLevel], "Plan,first\rdeeper,2", "slide from a document");
document.Close();

// Pages for browsers open as the slides that they show. What the speaker notes doesn't go out.
again.Slides(1).NotesPage.Shapes.Placeholders(2).TextFrame.TextRange.Text = "for me alone";
for (const [name, width, height] of [["wide.html", 960, 540], ["narrow.mht", 720, 540], ["tall.html", 540, 960]]) {
    again.PageSetup.SetSlideDimensions(width, height, 0);
    again.SaveCopyAs(arguments[0] + "/" + name);
    const page = Application.Presentations.Open(arguments[0] + "/" + name), picture = page.Slides(1).Shapes(1);
    same([page.Slides.Count, page.Slides(1).Shapes.Count], [again.Slides.Count, 1], "slides of " + name);
    const size = [page.PageSetup.SlideWidth, page.PageSetup.SlideHeight].map(Math.round);
    same(Math.round(100 * size[0] / size[1]), Math.round(100 * width / height), "form of " + name);
    same([picture.Left, picture.Top, picture.Width, picture.Height].map(Math.round), [0, 0, ...size], "picture of " + name);
    same(picture.AlternativeText.includes("deep"), true, "words of " + name);
    page.Close();
}
same(readFile(arguments[0] + "/wide.html").includes("for me alone"), false, "notes in a page");

// What people deleted stands in no file, whatever kept a name for it.
const given = Application.Presentations.Add(0), leading = given.Slides.Add(1, vyLayoutObject), leads = i => leading.Shapes(i).ActionSettings(1);
given.SlideShowSettings.NamedSlideShows.Add("secret show", [leading.SlideID]);
Object.assign(leads(1), { SlideShowName: "secret show", Action: 10 });
Object.assign(leads(2), { Action: 9, Run: "secret program" }).Action = 1;
given.SlideShowSettings.NamedSlideShows.Item("secret show").Delete();
for (const name of ["given.ppt", "given.xml"]) {
    given.SaveCopyAs(arguments[0] + "/" + name);
    same(/secret/.test(readFile(arguments[0] + "/" + name).replace(/\0/g, "")), false, "deleted names in " + name);
}
given.Close(0);

// Locked files open with their password, and stay locked.
again.SaveCopyAs(arguments[0] + "/open.pptx");
const locked = Application.Presentations.Open(arguments[0] + "/open.pptx"), lockedPath = arguments[0] + "/locked.vydj";
locked.Password = "word";
locked.SaveAs(lockedPath);
locked.Slides(1).Name = "Secret";
locked.Save();
locked.Close();
same(readFile(lockedPath).includes("VYC1"), true, "lock");
fails(() => Application.Presentations.Open(lockedPath, "wrong"));
const lost = fails(() => Application.Presentations.Open("/" + "folder/".repeat(30) + "lost.pptx"));
same(/lost\.pptx/.test(lost), true, "name of the file that isn't there: " + lost);
const unlocked = Application.Presentations.Open(lockedPath, "word");
same(unlocked.Slides(1).Name, "Secret", "locked name");
unlocked.Close();

// Names alone mean files beside the presentation.
again.Slides(1).Export(arguments[0] + "/beside.png", "PNG");
const beside = again.Slides(1).Shapes.AddPicture("beside.png");
same(beside.Type, 13, "picture beside the presentation");
// What nobody here writes is refused, and leaves no file.
for (const [name, type] of [["a.uop3", 11], ["d.pptx", 101]]) {
    let refused = false;
    try { again.SaveCopyAs(arguments[0] + "/refused-" + name, type); } catch (e) { refused = true; }
    same(refused && !listFolder(arguments[0]).some(file => file.startsWith("refused-")), true, "answer to " + name + " as " + type);
}
// A command writes while people go on; a script finds the file written.
again.Slides(1).Name = "Written";
runCommand("SaveFile");
same(again.Saved, -1, "state after the command");

print("files keep what was set");

// Title slides of some designs swap light and dark, also those with colours of another design.
const designs = arguments[0] + "/../../share/vyn/templates/vyn/Designs/", colorOf = deck => deck.Slides(1).Shapes.Title.TextFrame.TextRange.Font.Color.RGB;
const [dark, other] = ["Brick.potx", "Pine.potx"].map(design => {
    const deck = Application.Presentations.Add(0);
    deck.ApplyTemplate(designs + design);
    deck.Slides.Add(1, 1).Shapes.Title.TextFrame.TextRange.Text = "Bright";
    return deck;
});
dark.Slides.Range([1]).ApplyThemeColors(other.Slides(1).ThemeColorScheme);
const bright = colorOf(dark);
dark.SaveCopyAs(arguments[0] + "/dark.ppt");
same(colorOf(Application.Presentations.Open(arguments[0] + "/dark.ppt")), bright, "a title's colour in an old file");

// A diagram from a file, whose shapes nobody touched, still keeps how it is turned.
const diagramIn = deck => deck.Slides(1).Shapes(1).ThreeD, files = ["flat", "turned"].map(name => arguments[0] + "/" + name + ".pptx");
const flat = Application.Presentations.Add(0);
flat.Slides.Add(1, vyLayoutBlank).Shapes.AddSmartArt(undefined, 100, 100, 300, 200);
flat.SaveCopyAs(files[0]);
const turned = Application.Presentations.Open(files[0]);
diagramIn(turned).RotationX = 30;
turned.SaveCopyAs(files[1]);
same(Math.round(diagramIn(Application.Presentations.Open(files[1])).RotationX), 30, "turn of a diagram");
