// Macros as people know them from elsewhere. Argument: a folder to write to.
const folder = arguments[0] + "/", deck = Application.Presentations.Add();
for (let i = 1; i <= 3; ++i)
    deck.Slides.Add(i, vyLayoutText);
const slide = deck.Slides(1), shapes = slide.Shapes, body = shapes(2).TextFrame.TextRange;

// Numbers and names
same([...deck.Slides].map(own => own.Name), "Slide 1,Slide 2,Slide 3", "names of slides");
same([deck.Slides("Slide 2"), deck.Slides("slide2"), ...deck.Slides.Range(["Slide1", "Slide3"])].map(own => own.SlideIndex), "2,2,1,3", "slides by name");
deck.Slides(3).Name = "Slide2";
same(deck.Slides("Slide2").SlideIndex, 2, "the first of two that are meant");
const transition = slide.SlideShowTransition;
for (const number of [257, 769, 1793, 2561, 2564, 3329, 3844, 3861, 3885, 3955, 12345])
    same((transition.EntryEffect = number, transition.EntryEffect), number, "transition");
fails(() => transition.EntryEffect = -2);
same([110, 114, 118, 122, 137].map(type => shapes.AddShape(type, 0, 0, 9, 9).AutoShapeType), "109,113,117,121,106", "shapes with two numbers");

// Brackets that others don't know
body.Text = "first\rsecond one\rthird";
same([body.Paragraphs.Count, body.Paragraphs(2).Words.Count, [...body.Paragraphs].length], "3,2,3", "members of what needs no arguments");
body.Characters.Font.Size = 12;
same(body.Font.Size, 12, "size of all characters");
body.InsertAfter().InsertDateTime(1);
body.InsertBefore().InsertSlideNumber();
same(/^1first.*\d$/.test(shapes(2).TextFrame.TextRange.Text.replace(/\r/g, " ")), true, "fields at the ends");

const selection = Application.ActiveWindow.Selection;
body.Words(2).Select();
same([selection.Type, (selection.Unselect(), selection.Type)], "3,1", "selection that was given up within a text");

// The number of arguments tells what is meant
const main = slide.TimeLine.MainSequence, box = shapes.AddShape(1, 10, 10, 50, 50);
main.AddEffect(shapes(1), 10);
const early = main.AddEffect(box, 2, 0, 1, 1);
same([early.Index, early.Exit, main.AddEffect(box, 2, 0, 1, true).Exit], "1,0,-1", "place in the order, and a way out");
writeFile(folder + "bell.wav", "RIFF\b\0\0\0WAVEfmt ");
const bell = shapes.AddMediaObject(folder + "bell.wav", 5, 6, 70, 80);
same([bell.Left, bell.Top, bell.Width], "5,6,70", "place of a sound");

// What is set first waits for the animation
const plain = shapes.AddTextbox(1, 10, 100, 200, 50), settings = plain.AnimationSettings;
plain.TextFrame.TextRange.Text = "one\rtwo";
settings.TextLevelEffect = 1;
settings.AfterEffect = 2;
settings.DimColor.RGB = 255;
same(settings.Animate, 0, "animation before it is wanted");
settings.Animate = true;
same([settings.TextLevelEffect, settings.AfterEffect, settings.DimColor.RGB], "1,2,255", "what was set before");
early.EffectInformation.Dim.RGB = 0xff00;
same([early.EffectInformation.Dim.RGB, early.EffectInformation.AfterEffect], "65280,1", "colour to dim to");

// Bodies run where others let them run, and so do their files
for (const way of [1, 2, 3, 4, 6, 7, 8, 9])
    shapes.AddShape(1, 300, 50, 40, 40).ThreeD.SetExtrusionDirection(way);
shapes.AddShape(1, 300, 50, 40, 40).ThreeD.Visible = true;
deck.SaveCopyAs(folder + "habits.xml");
same(readFile(folder + "habits.xml").match(/legacyOblique\w+/g).map(camera => camera.slice(13)), "BottomRight,Bottom,BottomLeft,Right,Left,TopRight,Top,TopLeft,TopRight", "directions of bodies");

// Filled one by one, with gaps, amounts from files, dates and formulas
const chart = shapes.AddChart2(-1, 51, 300, 100, 400, 300).Chart, sheet = chart.ChartData.Workbook.Worksheets(1), data = [["a", 4], ["b", NaN], ["c", "5.5"], ["d", "=B2*2"]];
chart.HasTitle = true;
data.forEach((row, i) => row.forEach((value, j) => sheet.Cells(i + 2, j + 1).Value = value));
same([chart.SeriesCollection(1).Values, chart.SeriesCollection(1).XValues], "4,,5.5,8,a,b,c,d", "series");
sheet.Range("B2").Value = 1;
same(chart.SeriesCollection(1).Values, "1,,5.5,2", "series with a formula");
deck.Undo(1);
same([chart.SeriesCollection(1).Values, sheet.Range("B2").Value], "4,,5.5,8,4", "series before the last cell");
fails(() => sheet.Range("B3").Value = "=SUM(");
sheet.Range("A2").Value = new Date(2026, 0, 5);
same(chart.SeriesCollection(1).XValues[0], "1/5/2026", "a date");
const axis = chart.Axes(2);
axis.DisplayUnit = -4114;
axis.DisplayUnitCustom = 500;
same([axis.DisplayUnit, chart.Axes().Item(1).Type, chart.SeriesCollection(1).Trendlines().Add().Type], "-4114,1,-4132", "parts of a chart");
for (let row = 2; row < 802; ++row)
    for (let column = 1; column < 5; ++column)
        sheet.Cells(row, column).Value = row * column;
chart.SetSourceData("Sheet1!A1:D801");
same(chart.SeriesCollection(3).Values[799], 3204, "the last of 3,200 cells");

// Files bring all of it back
deck.NoLineBreakBefore = "!)]";
const after = deck.NoLineBreakAfter, link = body.Words(2).ActionSettings(1).Hyperlink;
link.Address = "Figures 2026.pptx";
link.SubAddress = "last quarter";
body.Words(1).ActionSettings(1).Hyperlink.Address = "C:\\My files\\Plan #2.pptx";
transition.EntryEffect = 2561;
deck.SlideShowSettings.NamedSlideShows.Add("two", [slide.SlideID, deck.Slides(2).SlideID]);
deck.Slides(2).Delete();
same(deck.SlideShowSettings.NamedSlideShows(1).Count, 1, "slides of a show that are left");
deck.SaveAs(folder + "habits.pptx");
deck.Close();
const again = Application.Presentations.Open(folder + "habits.pptx"), page = again.Slides(1);
same([again.NoLineBreakBefore, again.NoLineBreakAfter === after], "!)],true", "rules for line breaks");
same([page.Hyperlinks(2).Address, page.Hyperlinks(2).SubAddress], "Figures 2026.pptx,last quarter", "a link");
same(page.Hyperlinks(1).Address, "C:\\My files\\Plan #2.pptx", "a link into another system");
same(page.SlideShowTransition.EntryEffect, 2561, "transition in the file");
same(page.Shapes([...page.Shapes].findIndex(shape => shape.HasChart) + 1).Chart.SeriesCollection(1).Values.length, 800, "values in the file");
