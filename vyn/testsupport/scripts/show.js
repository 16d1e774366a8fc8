// Windows, what they show, and slide shows from start to end. Argument: a folder to write to.
const deck = Application.Presentations.Add(), slides = deck.Slides;
while (slides.Count < 5)
    slides.Add(slides.Count + 1, vyLayoutTitle).Name = "S" + slides.Count;
slides(4).SlideShowTransition.Hidden = true;

// The window follows, and tells what is selected
const window = deck.Windows(1), view = window.View, selection = window.Selection;
view.GotoSlide(3);
same([view.Slide.SlideIndex, selection.Type, selection.SlideRange.Count], "3,1,1", "slide in front");
slides.Range([4, 2]).Select();
same([view.Slide.SlideIndex, selection.SlideRange.Count], "2,2", "selected slides");
view.GotoSlide(1);
slides(1).Shapes(2).Select();
same([selection.Type, selection.ShapeRange(1).Name, selection.ShapeRange(1).Parent.SlideIndex], [2, slides(1).Shapes(2).Name, 1], "selected shape on its slide");
slides(1).Shapes(2).TextFrame.TextRange.Select();
selection.Unselect();
same(selection.Type, 1, "selection after the text was left");
for (const type of [7, 2, 3, 4, 5, 9]) { // sorter, masters, notes, back to normal
    window.ViewType = type;
    same([window.ViewType, view.Type], [type, type], "kind of view");
}
window.ViewType = 7;
deck.SaveCopyAs(arguments[0] + "/sorted.pptx");
window.ViewType = 9;
const sorted = Application.Presentations.Open(arguments[0] + "/sorted.pptx");
same(sorted.Windows(1).ViewType, 7, "view as it was left");
sorted.Close();
view.Zoom = 140;
deck.SaveCopyAs(arguments[0] + "/large.pptx");
const large = Application.Presentations.Open(arguments[0] + "/large.pptx");
same([large.Windows(1).View.Zoom, large.Windows(1).View.ZoomToFit], "140,0", "zoom as it was left");
large.Close();
same([...window.Panes].length >= 3, true, "panes");
deck.SlideMaster.Shapes.AddTextbox(1, 0, 0, 200, 30).TextFrame.TextRange.Text = "on all slides";
deck.FindText("all slides")(1).Select();
same([window.ViewType, selection.TextRange.Text], [2, "all slides"], "a word of the master");
window.ViewType = 9;
view.Zoom = 75;
same([view.Zoom, view.ZoomToFit], "75,0", "zoom");
const second = window.NewWindow();
same([deck.Windows.Count, second.Presentation === deck], "2,true", "second window");
second.Close();
same([deck.Windows.Count, Application.Presentations.Count], "1,1", "windows after closing one");

// Shows
const settings = deck.SlideShowSettings;
function play(expected, what) {
    const show = settings.Run(), seen = [];
    same([Application.SlideShowWindows.Count, deck.SlideShowWindow === show, show.IsFullScreen], "1,true,true", "running show");
    try {
        for (; seen.length < 9; show.View.Next())
            seen.push(show.View.Slide.SlideIndex);
    } catch (end) {
        // The black screen behind the last slide is no slide.
    }
    show.View.First();
    same([seen, show.View.Slide.SlideIndex], [expected, expected[0]], what);
    show.View.Exit();
    same(Application.SlideShowWindows.Count, 0, "shows after the end");
}
play([1, 2, 3, 5], "slides of the whole show");
settings.RangeType = 2;
settings.StartingSlide = 2;
settings.EndingSlide = 3;
play([2, 3], "slides of a part");
settings.NamedSlideShows.Add("short", [slides(5).SlideID, slides(1).SlideID]);
settings.RangeType = 3;
settings.SlideShowName = "short";
play([5, 1], "slides of a show of its own");
const running = settings.Run();
running.ExitShow();
same(Application.SlideShowWindows.Count, 0, "shows after closing the window");

deck.ExportToPdf(arguments[0] + "/show.pdf");
print("windows and shows: fine");

// A show that nobody sees gives its pictures one by one.
const short = Application.Presentations.Add(0), unseen = short.Service("{3E6C9947-8BF1-4CDA-88FA-BE1388F54AEC}");
short.Slides.Add(1, 12).SlideShowTransition.AdvanceTime = 3;
short.Slides(1).SlideShowTransition.AdvanceOnTime = true;
fails(() => unseen.NextPicture(), "a picture before the show");
unseen.Start(64, 36, 1000);
fails(() => unseen.Start(), "a second show");
const taken = [];
while (unseen.NextPicture(arguments[0] + "/shown" + taken.length + ".png"))
    taken.push(unseen.Playing);
same([taken, unseen.Playing, unseen.Width, unseen.TotalAutoAdvanceTime], [[true, true, true], false, 64, 3000], "pictures of a show");
same(listFolder(arguments[0]).filter(name => name.startsWith("shown")).length, 3, "files of these pictures");
