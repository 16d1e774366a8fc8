// Opening, editing, undoing, saving and opening again. Argument: a folder to write to.
const file = arguments[0] + "/edited.pptx", heard = [];
listen((event, sender, value, name) => { heard.push(event + name.slice(arguments[0].length)); });
const made = Application.Presentations.Add(0);
for (const name of ["A", "B", "C"])
    made.Slides.Add(made.Slides.Count + 1, vyLayoutTitle).Name = name;
made.SaveAs(file);
made.Close();

const deck = Application.Presentations.Open(file), title = deck.Slides("A").Shapes(1);
same([deck.Saved, deck.Name, deck.FullName, deck.ReadOnly], [-1, "edited.pptx", file, 0], "state of an opened file");
const state = () => [deck.Slides.Count, title.TextFrame.TextRange.Text, title.Left > 200].join();
const before = state();
title.TextFrame.TextRange.Text = "One";
title.Left = 300;
deck.Slides("B").Delete();
const after = state();
same([after, deck.Saved], "2,One,true,0", "edited presentation");

same([ActivePresentation.Name, Presentations.Count, RGB(1, 2, 3)], [deck.Name, Application.Presentations.Count, 0x030201], "names that macros use alone");
const number = title.Id;
title.Id = 777;
deck.Undo();
same(title.Id, number, "undone number of a shape");
deck.Redo();
same(title.Id, 777, "number of a shape, done again");
deck.Undo();
// Undo goes back step by step or far at once, and redo forth
deck.Undo();
same(state(), "3,One,true", "undone deletion");
deck.Undo(2);
same(state(), before, "presentation with all undone");
deck.Redo(99);
same(state(), after, "presentation with all done again");

// Many changes as one step
deck.BeginScriptTransaction();
title.Left = 10;
deck.Slides("C").Name = "Last";
fails(() => deck.Undo(), "undoing while a step is open");
deck.CommitScriptTransaction();
same(deck.Slides(2).Name, "Last", "name in the step");
deck.Undo();
same([deck.Slides(2).Name, state()], "C," + after, "presentation without the step");
deck.BeginScriptTransaction();
deck.Slides("C").Delete();
deck.RollbackScriptTransaction();
same(state(), after, "presentation after taking back");
fails(() => deck.CommitScriptTransaction(), "ending a step that wasn't begun");

// What it says about itself
const properties = deck.BuiltInDocumentProperties, own = deck.CustomDocumentProperties;
properties("Title").Value = "Report";
properties("subject").Value = "Numbers & facts";
own.Add("Client", "Ann");
own.Add("Count", false, 1, "12"); // as older scripts do it
own.Add("Share", 0.25);
own.Add("Final", true);
own.Add("Old", "x").Delete();
fails(() => own("Old"), "a deleted property");
fails(() => own.Add("Wrong", false, 9, "x"), "a kind that there isn't");
fails(() => properties.Add("Invented", 1), "a new built-in property");
deck.Tags.Add("made by", "script");
deck.Tags.Delete("nothing that is there");

deck.Save();
same(deck.Saved, -1, "state after saving");
const first = deck.Slides(1), range = first.Shapes(1).TextFrame.TextRange;
const setAgain = [ // what has that value already leaves no undo step
    () => { first.Shapes(1).Left = first.Shapes(1).Left; }, () => { first.Shapes(1).Fill.ForeColor.RGB = 255; },
    () => { range.Font.Size = 20; }, () => { range.ParagraphFormat.Alignment = 2; }, () => { range.Text = "One"; },
    () => { first.SlideShowTransition.Hidden = 0; }, () => { first.Name = "A"; } ];
for (const set of setAgain) {
    set();
    deck.Save();
    set();
    same(deck.Saved, -1, "state after " + set);
}
deck.SaveCopyAs(arguments[0] + "/copy.pptx");
same(deck.FullName, file, "name after saving a copy");
deck.Close();
for (const name of [file, arguments[0] + "/copy.pptx"]) {
    const again = Application.Presentations.Open(name, "", "", true, false, false);
    same([...again.Slides].map(slide => slide.Name), "A,C", "slides in the file");
    same(again.Slides(1).Shapes(1).TextFrame.TextRange.Text, "One", "title in the file");
    same(["Title", "Subject"].map(key => again.BuiltInDocumentProperties(key).Value), "Report,Numbers & facts", "properties");
    const kept = again.CustomDocumentProperties;
    same(["Client", "Count", "Share", "Final"].map(key => kept(key).Value), "Ann,12,0.25,true", "own properties");
    same([again.Tags("MADE BY"), again.ReadOnly], "script,-1", "tag, and the state of a file opened to read");
    again.Close();
}
same(heard.slice(0, 6).concat(heard.slice(-1)), ["29/edited.pptx", "17/edited.pptx", "6/edited.pptx", "22/edited.pptx",
    "1/edited.pptx", "23/edited.pptx", "22/copy.pptx"], "events");
const kept = Application.Presentations.Open(file, "", "", 0, 0, 0);
listen(event => event === EventBeforeClose);
kept.Close();
same(kept.Name, "edited.pptx", "a presentation that a listener keeps open");
listen(() => {});
kept.Close();
same(fails(() => title.Left, "a shape of a closed presentation"), "Shape.Left can't be used: it was closed or deleted", "message");

{ // Handlers hear of Undo and Redo, but their changes would end what is left to redo.
    const deck = Application.Presentations.Add(0), slides = deck.Slides;
    const following = listen(slides, (event, slide) => {
        if (event == 15)
            try { slide.Shapes.AddTextbox(1, 10, 10, 200, 30); } catch (refused) { }
    });
    slides.Add(1, 1).Shapes(1).TextFrame.TextRange.Text = "mine";
    const count = slides(1).Shapes.Count;
    deck.Undo(100);
    same(slides.Count, 0, "all undone");
    deck.Redo(100);
    same([slides(1).Shapes.Count, slides(1).Shapes(1).TextFrame.TextRange.Text], count + ",mine", "what a handler marked, done again");
    deck.Close();
}
// The title that a file got from its first slide follows that, until somebody gives another.
{
    const offer = Application.Presentations.Add(0), title = () => offer.BuiltInDocumentProperties("Title");
    const cover = offer.Slides.Add(1, vyLayoutTitle).Shapes(1).TextFrame.TextRange;
    const titles = ["For Berger", "For Rossi"].map(words => {
        cover.Text = words;
        offer.SaveAs(arguments[0] + "/" + words + ".pptx");
        return title().Value;
    });
    title().Value = "Offer";
    cover.Text = "For Weber";
    offer.Save();
    same([...titles, title().Value], "For Berger,For Rossi,Offer", "titles of files");
    // What is hidden from an audience isn't told by the title of its PDF either.
    title().Value = "For Weber";
    offer.Save();
    offer.Slides.Add(2, vyLayoutTitle).Shapes(1).TextFrame.TextRange.Text = "Offer";
    offer.Slides(1).SlideShowTransition.Hidden = -1;
    offer.Save();
    same(title().Value, "Offer", "the title of a file whose first slide is hidden");
    offer.Close();
}

print("edited, undone, saved and found again");
