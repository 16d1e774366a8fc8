// What add-ins find beside the document: words, languages, sounds, layouts, and notes for each other.
const service = id => Application.Service("{" + id + "}");
const spelling = service("66AC9E61-23DA-44F5-8CB1-41372CEEA204"), lists = spelling.Dictionaries;
fails(() => service("00000000-0000-0000-0000-000000000001"), "a service that doesn't exist");

// The user's own words
const count = lists.Count, list = lists.Add(arguments[0] + "/mine.dic");
same([lists.Count, list.Name, list.Enabled], [count + 1, "mine.dic", true], "a new list of words");
fails(() => lists.Add(arguments[0] + "/mine.dic"), "the same list twice");
list.AddWord("Zavrel");
same([list.Words, spelling.IsRight("Zavrel", 1033)], ["Zavrel", true], "a word of one's own");
lists.Active = list;
same(lists.Active.Name, "mine.dic", "the list for new words");
list.DeleteWord("Zavrel");
fails(() => list.DeleteWord("Zavrel"), "deleting a word that is gone");
list.Delete();
same(lists.Count, count, "lists after deleting one");
fails(() => list.AddWord("x"), "a deleted list");

const segmentation = service("7E2990D6-E832-4E5F-8BAE-1E1CDD53622B");
same(segmentation.Words("Don't stop, Ann: 计划已经完成!"), "Don't,stop,Ann,计划,已经,完成", "words of a text");
same(segmentation.Sentences("It rains. Does it? 3"), "It rains.,Does it?,3", "sentences of a text");
const guesser = service("059CDD47-6DD7-4488-AE5D-26D65F920619");
for (const [text, language] of [["123", 0], ["The plan is ready for the team.", 1033], ["Der Plan ist für das Team fertig.", 1031], ["Le plan est prêt pour les équipes.", 1036],
    ["El plan está listo para los equipos.", 3082], ["План готов для всех.", 1049], ["План готовий для всіх.", 1058], ["計画はできました。", 1041], ["计划已经完成", 2052], ["這個計畫", 1028], ["계획이 준비되었습니다", 1042]])
    same(guesser.Guess(text), language, "language of " + text);
same(service("F7AB5870-CC6A-4C8A-9574-C2608923A21C").Synonyms("qwrtz", 1033).length, 0, "synonyms of nonsense");

const sounds = service("9FAD2E47-05F3-4AB3-8585-1EA6C4858C02");
same([sounds.Count, sounds(sounds(3).Name).Id, sounds.FindById(sounds(5).Id).Name], [19, sounds(3).Id, sounds(5).Name], "sounds");
fails(() => sounds("whisper"), "an unknown sound");

same(service("D48ADD82-B7D6-43BF-BCDC-6A27E2B87412") != null, true, "the drawing utility by its other name");
const groups = service("4A5AB84A-CEF0-4656-B7D4-770ACCD32313"), layouts = groups.Layouts, four = layouts.Find(24);
same([layouts.Count, four.Name, four.Group, four.PlaceholderCount, four.PlaceholderType(5)], [31, "Title and 4 Content", "Content Layouts", 5, 7], "layouts");
same([layouts.Find(12).PlaceholderCount, layouts.Find(19).PlaceholderPlace(1)], [0, [1080, 865, 19440, 3600]], "places in layouts");

same([groups.GetLayoutGroupCount(), groups.GetLayoutGroupName(3), groups.FindLayout(24), groups.FindLayout(99)],
    [4, "Other Layouts", [1, 6], [-1, -1]], "groups of layouts");
same(groups.GetLayoutId(...groups.FindLayout(24)), 24, "a layout in its group");
same([groups.GetSchemeCount(2), groups.GetSchemeName(3, 6), groups.LocateScheme(20), groups.LocateScheme(20, true)],
    [13, "Spin", [3, 6], [255, 255]], "animation schemes");
for (const category of [-3, 5, 99]) fails(() => groups.GetSchemeId(category, 0), "schemes of an unknown category");
for (const scheme of [3, 4, 5, 3, 6, 7, 8]) groups.AddRecentScheme(scheme);
same([groups.GetSchemeCount(0), groups.GetSchemeId(0, 0), groups.GetSchemeTip(0, 3)], [5, 8, "Title: Fade\nBody: Fade"], "recent schemes");
same(groups.GetSoundNames().slice(0, 2), ["[No Sound]", "[Stop Previous Sound]"], "sounds to choose from");
for (let type = 1; type <= 7; ++type) groups.AddEffect(1, type, false);
groups.AddEffect(1, 2, false);
same(groups.GetEffects(false), [1, 2, 1, 7, 1, 6, 1, 5, 1, 4, 1, 3], "recent effects");
groups.AddEffect(1, 10, true);
groups.RemoveFixedEffect(1, 10);
same(groups.GetEffects(true).length, 0, "pinned effects");
for (let type = 1; type <= 7; ++type) groups.AddEffect(1, type, true);
same(groups.GetEffects(true), [1, 7, 1, 6, 1, 5, 1, 4, 1, 3, 1, 2], "one pin too many drops the oldest");
for (let type = 2; type <= 7; ++type) groups.RemoveFixedEffect(1, type);

const shared = service("7FF228F6-B2AD-4689-B67E-A38ACC0E7600");
shared.SetNameAllowed("Secret", false);
shared.PushValue(7);
shared.PushValue(8);
shared.PushValue(0);
same([shared.IsNameAllowed("Secret"), shared.IsNameAllowed("Open"), shared.TopValue], [false, true, 7], "notes of add-ins");
shared.AutoBackup = false;
same([shared.AutoBackup, service("7FF228F6-B2AD-4689-B67E-A38ACC0E7600").IsNameAllowed("Secret")], [false, false], "one object for all");
shared.AutoBackup = true;
same([shared.CloudService.Names.includes("backup"), shared.CloudService.Address("backup"), shared.Account.IsSignedIn], [true, "", false], "services that nobody chose yet");
fails(() => shared.Account.SignIn(), "signing in nowhere");
const readers = shared.PermissionTemplate, locked = Application.Presentations.Add(0), lockedFile = arguments[0] + "/readers.pptx";
readers.Add("Ben", "look", 1);
fails(() => readers.Add("Ben", "again", 1), "a reader twice");
fails(() => readers.Apply(locked), "readers of whom nobody could change the list");
readers.Add("Ann", "all of it", 64);
readers.Apply(locked);
locked.SaveAs(lockedFile);
locked.Close();
fails(() => Application.Presentations.Open(lockedFile, 0, 0, 0), "a file for others");
const asBen = Application.Presentations.Open(lockedFile, "look", "", 0, 0, 0);
fails(() => asBen.Slides.Add(1, 12), "a slide of somebody who may only read");
readers.Clear();
fails(() => readers.Apply(asBen), "readers changed by one of them");
asBen.Close();
const pane = shared.CreateCustomTaskPane(5, "Votes");
pane.Visible = true;
same([pane.Caption, pane.Visible, shared.CreateCustomTaskPane(5, "Answers").Visible, pane.Caption], "Votes,true,true,Answers", "a pane of an add-in");
fails(() => shared.EmbedWindow(pane, 0), "no window in it");
let isTold = false;
const endListening = listen(() => { isTold = shared.IsInEvent; });
Application.Presentations.Add(0).Close();
endListening();
shared.StepMark = true;
const marked = shared.StepMark;
Application.Presentations.Add(0).Slides.Add(1, 12).Shapes.AddShape(1, 0, 0, 9, 9);
same([isTold, shared.IsInEvent, shared.IsInStep, marked, shared.StepMark], [true, false, false, true, false], "what is going on");

// Places in texts
const deck = Application.Presentations.Add(0);
deck.Slides.Add(1, 2);
const title = deck.Slides(1).Shapes(1).TextFrame.TextRange, found = () => [...deck.FindText("plan", true)].map(one => one.Text);
title.Text = "A plan, the Plan, a plan";
same([found(), deck.FindText("plan").Count, deck.FindText("pla", false, true).Count], ["plan,plan", 3, 0], "found words");
const all = deck.FindText("plan");
all(1).Replace("project");
all(3).TextRange.Font.Bold = -1;
same([title.Text, all(3).Text, title.Characters(title.Length - 1, 1).Font.Bold], ["A project, the Plan, a plan", "plan", -1], "words after one was replaced");
fails(() => deck.FindText(""), "looking for nothing");
same([deck.FindMistakes().Count >= 0, deck.HasVBProject], [true, false], "mistakes and macros");
deck.PageSetup.SetSlideDimensions(400, 300, 1);
same([deck.PageSetup.SlideWidth, deck.PageSetup.SlideHeight], [400, 300], "both sides of a slide");
fails(() => deck.PageSetup.SetSlideDimensions(10, 300), "slides that are too narrow");

same([deck.FindText("plan").ReplaceAll("way"), title.Text, deck.FindText("plan").ReplaceAll("way")], [2, "A project, the way, a way", 0], "all at once");
deck.Undo();
same(deck.Slides(1).Shapes(1).TextFrame.TextRange.Text, "A project, the Plan, a plan", "one step for all");

// What add-ins ask of a document
const deleted = deck.Service("{8011CF48-BC7A-434C-82B3-CFFEB3745857}");
deleted.Decrement();
same([deck.Service("{8011CF48-BC7A-434C-82B3-CFFEB3745857}").Count, deleted.Owner.Name], [-1, deck.Name], "deleted parts of a macro project");
const extra = deck.Service("{4589D371-2ED8-4D7E-B319-8A93487AD623}"), path = arguments[0] + "/first name.pptx";
fails(() => extra.RenameFile("second"), "renaming what has no file");
deck.SaveAs(path);
const stamp = extra.IntegrityCheckValue;
deck.Save();
same([stamp.length > 8, extra.IntegrityCheckValue], [true, stamp], "a document stays the same one when it is saved");
for (const name of ["", "a/b", "a:b"]) fails(() => extra.RenameFile(name), "the name " + name);
const next = `second ${Date.now()}`; // earlier runs left theirs
extra.RenameFile(next);
same([deck.Name, listFolder(arguments[0]).includes("first name.pptx")], [next + ".pptx", false], "a new name for the file");
same(listFolder(arguments[0]).filter(name => name.startsWith("~$")), [], "no signs of open files");
same(listFolder(extra.SaveBackupCopy().replace(/[^/]*$/, "")), [next + ".pptx"], "a copy elsewhere");
same([deck.Name, extra.PrintedPageCount, extra.HasOleControls], [next + ".pptx", 1, false], "the document itself");
title.Font.Name = "Unheard Of";
same([extra.UsesMissingFont(1, 1), extra.UsesMissingFont(1, 2), extra.UsesMissingFont(1)], [true, false, true], "shapes with missing fonts");
same([extra.RegisterObject(title, "Title"), extra.RegisterObject(deck, "Deck"), extra.RegisterObject(title, "Title")],
    ["Title-1", "Deck-2", "Title-1"], "names of left objects");
same(extra.RegisteredObject("Title-1").Text, title.Text, "an object that was left");
extra.ReleaseObject("Title-1");
fails(() => extra.RegisteredObject("Title-1"), "an object that is gone");
same(extra.RegisterObject(title, "Title"), "Title-3", "numbers come once");

// Designs for the presentation in front
const tool = service("3EA819F9-2A61-4C45-AD55-C654E32EFACB"), other = Application.Presentations.Add();
other.Slides.Add(1, 2);
other.Slides.Add(2, 2);
other.SlideMaster.Name = "Plain";
other.SaveAs(arguments[0] + "/plain.pptx");
const names = () => [...other.Designs].map(design => design.Name);
tool.AddDesign(arguments[0] + "/plain.pptx");
same([other.Designs.Count, other.Designs(2).Preserved, other.Slides(1).Design.Name], [2, -1, "Plain"], "an added design");
tool.ReplaceDesign(other.Designs(2));
same([other.Designs.Count, other.Slides(2).Design.Name], [1, names()[0]], "designs after replacing one");
fails(() => tool.ReplaceDesign(""), "no design at all");
const bare = Application.Presentations.Add();
while (bare.Slides.Count) bare.Slides(1).Delete();
tool.ReplaceDesign(arguments[0] + "/plain.pptx");
same([bare.Designs.Count, bare.Designs(1).Name], [1, "plain.pptx"], "the design of a presentation without slides");
bare.Undo();
same(bare.Designs(1).Name === "plain.pptx", false, "one step for all of it");
tool.RequestDesignPreview(arguments[0] + "/plain.pptx", arguments[0] + "/plain.png", 160, 90);
fails(() => tool.RequestDesignPreview(arguments[0] + "/plain.pptx", arguments[0] + "/plain.png", 0, 90), "a picture without width");
bare.Slides.Add(1, 2);
const painter = service("C26E0C9B-2307-4B45-926B-B5216E3B336A");
painter.DrawSlide(1, arguments[0] + "/slide.png", 160, 90);
painter.DrawLayout(1, 2, arguments[0], 160, 90);
fails(() => painter.DrawLayout(1, 99, arguments[0], 160, 90), "a layout that isn't there");
same(listFolder(arguments[0]).filter(name => name.endsWith(".png")).length >= 2, true, "pictures of pages");
same(service("D78A4430-34E1-4B8F-9D8B-04F80C077435").AddTemplate(arguments[0] + "/plain.pptx").length > 0, true, "a template of one's own");
same(service("D78A4430-34E1-4B8F-9D8B-04F80C077435").Recent[0].endsWith("plain.pptx"), true, "the template used last");

// Several files in one folder
const packer = service("EA1E1482-1A96-DB58-582E-D64A47D39F1F"), pack = `${arguments[0]}/pack ${Date.now()}`;
packer.PackToFolder(pack, [arguments[0] + "/plain.pptx", bare.FullName, arguments[0] + "/plain.png"]);
same(listFolder(pack).length, 3, "packed files, also of what was never saved");
fails(() => packer.PackToFolder(pack, [arguments[0] + "/plain.pptx"]), "packing into what is there already");

// Sizes
bare.SlideMaster.Shapes.AddShape(9, 0, 0, 100, 100);
const circle = () => bare.SlideMaster.Shapes(bare.SlideMaster.Shapes.Count), wide = bare.PageSetup.SlideWidth;
bare.PageSetup.SetSlideSizeByAspectRatio(wide / 2, bare.PageSetup.SlideHeight);
same(Math.round(circle().Width / circle().Height * 10), 10, "a circle on a master stays one");
{
    const report = Application.Presentations.Add(0), width = report.PageSetup.SlideWidth, height = report.PageSetup.SlideHeight;
    const [chart, table] = [1, 2].map(i => report.Slides.Add(i, vyLayoutObject).Shapes);
    chart.AddChart2(-1, 51);
    table.AddTable(3, 3);
    const letters = () => [[...chart].find(shape => shape.HasChart).Chart.ChartArea.Format.TextFrame2.TextRange.Font.Size,
        Math.round([...table].find(shape => shape.HasTable).Height)].join();
    const before = letters();
    for (const mode of [0, 1]) {
        for (const part of [0.75, 1]) {
            report.PageSetup.SetSlideSize(width * part, height, mode);
            same(letters(), before, "letters of charts and tables in places, like the words there");
        }
    }

    // Where the layout has the place, until people move them
    const place = chart(1).Parent.CustomLayout.Shapes(2), frames = [chart, table].map(shapes => [...shapes].find(shape => shape.HasChart || shape.HasTable));
    const lefts = () => frames.map(frame => Math.round(frame.Left - place.Left)).join();
    place.Left += 30;
    same(lefts(), "0,0", "charts and tables whose place moved");
    report.Undo();
    same(lefts(), "0,0", "and went back");
    frames[0].Left += 10;
    place.Left += 30;
    same(lefts(), "-20,0", "a chart that people moved");
}

// Files, for scripts that people start
writeFile(arguments[0] + "/list.csv", "Ärger;1\nFreude;2\n");
same([readFile(arguments[0] + "/list.csv").split("\n")[1], listFolder(arguments[0]).includes("list.csv")], ["Freude;2", true], "a written file");
fails(() => readFile(arguments[0] + "/missing"), "reading a file that isn't there");

// One presentation of several files
const frames = service("0E050782-3241-428B-BE31-0130575217C1");
const files = ["one", "two", "three"].map(name => {
    const deck = Application.Presentations.Add(0);
    deck.Slides.Add(1, 1).Shapes(1).TextFrame.TextRange.Text = name;
    deck.Slides.Add(2, 1);
    deck.SaveAs(arguments[0] + "/" + name + ".pptx");
    deck.Close();
    return arguments[0] + "/" + name + ".pptx";
});
const whole = frames.openTessalTemp(files);
same([...whole.Slides].map(slide => slide.Shapes(1).TextFrame.TextRange.Text), ["one", "", "two", "three"], "slides of several files");
same(whole.Path, "", "place of a presentation made of others");
whole.Close();
fails(() => frames.openTessalTemp([]), "a presentation of no files");
same(frames.isEditViewCurrent(99), false, "view of a window that isn't there");

print("spelling, words, sounds, layouts, shared notes: fine");
