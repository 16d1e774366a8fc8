// What goes wrong can be caught, says what it was, and harms nothing. Argument: a folder to write to.
function mustFail(action, part) {
    let message = "nothing";
    try {
        action();
    } catch (error) {
        message = error.message;
    }
    if (!message.includes(part))
        throw new Error("expected “" + part + "”, got “" + message + "”");
}

const deck = Application.Presentations.Add(), slide = deck.Slides.Add(1, vyLayoutTitle), title = slide.Shapes(1);
mustFail(() => Application.Presentations.Open(arguments[0] + "/missing.pptx"), "Presentations.Open");
mustFail(() => deck.SaveAs("/nowhere/deck.pptx"), "Presentation.SaveAs");
mustFail(() => deck.Slides(5), "no item 5");
mustFail(() => title.Wings, "no member");
const tried = [];
mustFail(() => [1, 2, 3].forEach(i => { tried.push(i); title.Wings; }), "no member");
mustFail(() => { if (tried.length === 1) throw new Error("stopped at the first"); }, "stopped at the first");
mustFail(() => slide.Shapes.AddTable(2, 2).GroupItems(1).Name, "Shape.Name"); // a cell is no shape of its own
mustFail(() => deck.PrintOut(50, 60, arguments[0] + "/none.pdf"), "Presentation.PrintOut");
mustFail(() => deck.Windows(1).ViewType = 99, "DocumentWindow.ViewType");
mustFail(() => deck.Save(), "call SaveAs first");
mustFail(() => title.LinkFormat.SourceFullName = "/x", "LinkFormat.SourceFullName"); // it has no link
const short = deck.SlideShowSettings.NamedSlideShows.Add("short", [deck.Slides.Add(2, vyLayoutTitle).SlideID]);
deck.Slides(2).Delete();
deck.SlideShowSettings.RangeType = 3;
deck.SlideShowSettings.SlideShowName = "short";
mustFail(() => deck.SlideShowSettings.Run(), "SlideShowSettings.Run"); // nobody wants to see all the others
mustFail(() => runCommand("RB_Clipboard"), "no command"); // a group of the ribbon
slide.Delete();
mustFail(() => slide.Name, "Slide.Name");
mustFail(() => title.Left, "Shape.Left");
deck.Slides.Add(1, vyLayoutTitle).Shapes(1).TextFrame.TextRange.Text = "still fine";
print("errors are caught");
