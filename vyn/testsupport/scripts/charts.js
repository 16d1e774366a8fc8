// Charts: kinds, data, elements and looks, each change undone and redone; saved and opened again. Argument: a folder.
const file = arguments[0] + "/charts.pptx";
const deck = Application.Presentations.Add(0), slide = deck.Slides.Add(1, 12);
const frame = slide.Shapes.AddChart2(-1, 51, 50, 60, 400, 300, true), chart = frame.Chart;
same([frame.HasChart, chart.ChartType, chart.SeriesCollection().Count, chart.HasTitle, chart.HasLegend], "-1,51,3,true,true", "a new chart");
fails(() => slide.Shapes.AddChart2(-1, 12345, 50, 60, 400, 300, true));
for (const [style, read] of [[201, 2], [5, 5]]) {
    const styled = slide.Shapes.AddChart2(style, 51, 50, 60, 400, 300, true);
    styled.Chart.ChartData.Activate();
    same([styled.Chart.ChartStyle, styled.Chart.ChartData.Workbook.Worksheets(1).Range("B2").Value], [read, 3.2], "style and data of a new chart");
    styled.Delete();
}

const first = () => chart.SeriesCollection(1), value = () => chart.Axes(2), category = () => chart.Axes(1);
// [what is done, what it reads before, and then]
const changes = [
    [() => chart.ChartType = 5, () => chart.ChartType, 51, 5],
    [() => chart.HasTitle = false, () => chart.HasTitle, true, false],
    [() => chart.ChartTitle.Text = "Sales & more", () => chart.ChartTitle.Text, "Chart Title", "Sales & more"],
    [() => chart.Legend.Position = -4160, () => chart.Legend.Position, -4107, -4160],
    [() => deck.PageSetup.SetSlideDimensions(480, 270, 0), () => [chart.ChartTitle.Font.Size, chart.Legend.Font.Size].join(), "18,12", "9,6"],
    [() => chart.PlotBy = 1, () => chart.SeriesCollection().Count, 3, 4],
    [() => chart.SetElement(502), () => chart.HasDataTable, false, true],
    [() => chart.SeriesCollection().NewSeries(), () => chart.SeriesCollection().Count, 3, 4],
    [() => chart.SeriesCollection(2).Delete(), () => chart.SeriesCollection().Count, 3, 2],
    [() => first().Values = [5, 6.5, 7], () => first().Values.join(" "), "3.2 4.1 2.7 4.8", "5 6.5 7"],
    [() => first().Name = "North", () => first().Name, "Series 1", "North"],
    [() => first().ChartType = 65, () => chart.ChartGroups().Count, 1, 2],
    [() => first().AxisGroup = 2, () => first().AxisGroup, 1, 2],
    [() => first().HasDataLabels = true, () => first().HasDataLabels, false, true],
    [() => first().Points(2).Format.Fill.ForeColor.RGB = 0x3366CC, () => first().Points(2).Format.Fill.ForeColor.RGB === 0x3366CC, false, true],
    [() => first().Format.Line.Weight = 3, () => first().Format.Line.Weight, -2147483904, 3],
    [() => first().Trendlines().Add(3, 3), () => first().Trendlines().Count, 0, 1],
    [() => first().HasErrorBars = true, () => first().HasErrorBars, false, true],
    [() => value().MaximumScale = 9, () => value().MaximumScale + " " + value().MaximumScaleIsAuto, "6 true", "9 false"],
    [() => value().HasMajorGridlines = false, () => value().HasMajorGridlines, true, false],
    [() => value().TickLabels.NumberFormat = "0.00", () => value().TickLabels.NumberFormat, "General", "0.00"],
    [() => category().HasTitle = true, () => category().HasTitle, false, true],
    [() => category().ReversePlotOrder = true, () => category().ReversePlotOrder, false, true],
    [() => chart.ChartGroups(1).GapWidth = 40, () => chart.ChartGroups(1).GapWidth, 120, 40],
    [() => chart.ChartArea.Font.Size = 20, () => chart.Legend.Font.Size, 12, 20],
    [() => value().DisplayUnitCustom = 1000, () => value().DisplayUnit, -4142, -3],
    [() => { first().Name = "Named"; first().Format.Fill.ForeColor.RGB = 0x0000C0; }, () => first().Format.Fill.ForeColor.RGB === 0x0000C0, false, true],
    [() => category().CategoryType = 3, () => category().CategoryType, -4105, 3],
    [() => chart.Legend.Left = 5000, () => Math.round(chart.Legend.Left + chart.Legend.Width) === 400, false, true],
];
let number = 0;
for (const [change, read, before, after] of changes) {
    ++number;
    same(read(), before, "value before change " + number);
    change();
    same(read(), after, "value after change " + number);
    deck.Undo();
    same(read(), before, "value after undoing change " + number);
}
// Numbers for one series leave those of another alone that lie in the same cells.
const others = chart.SeriesCollection(2).Values.join(" "), shared = chart.SeriesCollection(2).Formula.split(",")[2];
first().Values = "=" + shared;
first().Values = [9, 9, 9, 9];
same([first().Values.join(" "), chart.SeriesCollection(2).Values.join(" ")], ["9 9 9 9", others], "series that shared cells");
deck.Undo(2);
const cells = chart.ChartData.Workbook.Worksheets(1).Range("A1:B4");
chart.ChartWizard(cells);
same(chart.SeriesCollection().Count, 1, "series of given cells");
deck.Undo();
const ownSheet = chart.ChartData.Workbook.Worksheets(1), whole = ownSheet.ListObjects(1).Range.Address;
ownSheet.ListObjects("Table1").Resize(cells);
same([chart.SeriesCollection().Count, ownSheet.ListObjects(1).Range.Address === cells.Address], "1,true", "series of the list that the chart shows");
deck.Undo();
same(ownSheet.ListObjects(1).Range.Address, whole, "the list after undoing");
fails(() => chart.ChartWizard(deck), "a chart of a presentation");
// What others would refuse in a file is refused here.
fails(() => category().DisplayUnit = -3);
fails(() => category().MajorUnitIsAuto = false);
fails(() => chart.ChartGroups(1).SplitType = 2);
fails(() => first().Explosion = 10);
fails(() => first().ErrorBar(3, 1, 1, 1));
fails(() => first().Trendlines().Add(6, 2, 4));
fails(() => first().Values = [1, true]);
fails(() => chart.ChartArea.Border.Weight = 2.5);
fails(() => chart.ChartArea.Font.Size = "15");
fails(() => chart.ChartArea.Font.Bold = "perhaps");
same(first().Trendlines().Count, 0, "number of trend lines after a refused one");
first().HasDataLabels = true;
fails(() => first().DataLabels().Position = -4131); // beside a column
fails(() => chart.Legend.LegendEntries(1).LegendKey.Delete());
same(chart.SeriesCollection().Count, 3, "number of series after deleting a key of the legend");

// Of two ends that would change places, the older one is chosen anew.
value().MinimumScale = 4;
value().MaximumScale = 2;
same([value().MinimumScaleIsAuto, value().MaximumScale], "true,2", "ends of the scale");
deck.Undo();
deck.Undo();

// Gridlines come back as they went.
value().MajorGridlines.Format.Line.ForeColor.RGB = 0x00AA55;
value().HasMajorGridlines = false;
value().MajorGridlines.Format.Line.Weight = 4;
same(value().HasMajorGridlines, false, "hidden gridlines with another look");
value().HasMajorGridlines = true;
same([value().MajorGridlines.Format.Line.ForeColor.RGB, value().MajorGridlines.Format.Line.Weight], [0x00AA55, 4], "gridlines shown again");

// Scales by powers know nothing below zero.
value().MinimumScale = 0;
value().LogBase = 10;
same([value().ScaleType, value().MinimumScale], "-4133,1", "logarithmic scale");
fails(() => value().MaximumScale = -1);
fails(() => value().MajorUnit = 5);
fails(() => category().LogBase);
for (let i = 0; i < 6; ++i)
    deck.Undo();

// A new series gets cells of its own.
const added = chart.SeriesCollection().NewSeries();
added.Values = [1, 2, 3, 4];
chart.Refresh();
same([added.Name, added.Values.join(""), added.Formula], "Series4,1234,=SERIES(Sheet1!$E$1,Sheet1!$A$2:$A$5,Sheet1!$E$2:$E$5,4)", "new series");
deck.Undo();
deck.Undo();

// Cells can be written, and the chart shows them.
const sheet = chart.ChartData.Workbook.Worksheets("Sheet1");
sheet.Cells(2, 2).Value = 7.5;
sheet.Range("A2:A3").Value = ["Spring", "Summer"];
same([first().Values[0], first().XValues.join(" "), sheet.Range("B1").Value], ["7.5", "Spring Summer Category 3 Category 4", first().Name], "cells of a chart");
deck.Undo();
deck.Undo();
fails(() => sheet.Range("nonsense"));

// What was written at a point goes with its row.
const labelled = slide.Shapes.AddChart2(-1, 51, 50, 60, 400, 300, true), labelledChart = labelled.Chart;
labelledChart.SeriesCollection(1).Points(4).HasDataLabel = labelledChart.SeriesCollection(1).Points(1).HasDataLabel = true;
labelledChart.SeriesCollection(1).DataLabels(4).Text = "secret";
labelledChart.SeriesCollection(1).DataLabels(1).Text = "open";
labelledChart.SetSourceData("=Sheet1!$A$1:$D$4");
deck.SaveCopyAs(arguments[0] + "/labels.xml");
same(["secret", "open"].map(word => readFile(arguments[0] + "/labels.xml").includes(">" + word + "<")), "false,true", "labels after deleting a row");
labelled.Delete();

// One that was moved has room for the names that come later.
chart.Legend.Left = 10;
const room = chart.Legend.Width;
chart.SeriesCollection(1).Name = "A longer name";
same([Math.round(chart.Legend.Left), chart.Legend.Width > room + 10], "10,true", "a moved legend with a longer name");
for (let i = 0; i < 2; ++i)
    deck.Undo();

// A legend is as large as somebody wants it.
chart.Legend.Left = 10;
chart.Legend.Width = 80;
chart.Legend.Top = 20;
chart.Legend.Height = 90;
same(["Left", "Top", "Width", "Height"].map(side => Math.round(chart.Legend[side])), "10,20,80,90", "place of a legend");
for (let i = 0; i < 4; ++i)
    deck.Undo();

// Labels move by as much as was asked for.
const label = first().Points(2).DataLabel, left = label.Left;
label.Left += 15;
same(Math.round(label.Left - left), 15, "way of a moved label");
label.Width = 80;
same([Math.round(label.Width), Math.round(label.LabelWidth)], "80,80", "width of a label");
first().Points(3).HasDataLabel = false;
fails(() => first().Points(3).DataLabel);
fails(() => first().DataLabels(99));
first().DataLabels(3).Text = "Best";
same([first().Points(3).HasDataLabel, first().DataLabels(3).Text, first().DataLabels(3).Position], "true,Best,2", "label that came back");
first().ApplyDataLabels(3); // columns have no percentages
same(first().DataLabels().Type, 2, "labels with what the chart can tell");
first().ApplyDataLabels(-4142);
same(first().HasDataLabels, false, "labels after taking them away");

first().HasErrorBars = true;
category().HasTitle = true;
same([first().Points(3).Name, first().ErrorBars.Name, category().AxisTitle.Name, value().MajorGridlines.Name, value().NameLocal],
    "S1P3,S1E,Text AXIS 2,Gridline 1,Vertical (Value) Axis", "names of elements");
deck.Undo();
deck.Undo();

// Values go into the cells, which the chart can be turned around with.
first().Values = [11, 12, 13, 14, 15];
first().Name = "Ships";
chart.PlotBy = 1;
same([chart.SeriesCollection(1).Values[0], chart.SeriesCollection(1).XValues[0]], "11,Ships", "turned values");
for (let i = 0; i < 3; ++i)
    deck.Undo();

// A hidden series keeps its place, colour and values, whatever becomes of the others.
const second = chart.SeriesCollection(2);
second.Format.Fill.ForeColor.RGB = 0x00AA55;
second.IsFiltered = true;
same([chart.SeriesCollection().Count, chart.FullSeriesCollection().Count, chart.FullSeriesCollection(2).Name, second.IsFiltered], "2,3,Series 2,true", "series with a hidden one");
chart.ChartType = 57;
chart.SetSourceData("Sheet1!$A$1:$D$5", 2);
same([chart.SeriesCollection().Count, chart.FullSeriesCollection().Count], "2,3", "series after changing type and data");
second.IsFiltered = false;
same([chart.SeriesCollection(2).Name, second.Format.Fill.ForeColor.RGB, second.Values.length], ["Series 2", 0x00AA55, 4], "series that is shown again");
for (let i = 0; i < 5; ++i)
    deck.Undo();
second.IsFiltered = true;

// So does a category.
const categories = () => chart.ChartGroups(1).CategoryCollection();
const third = categories().Item(3).Name;
categories().Item(3).IsFiltered = true;
same([categories().Count, categories().Item(3).Name, first().Values.length], [4, third, 3], "chart with a hidden category");
deck.Undo();
same([categories().Item(3).IsFiltered, first().Values.length], "false,4", "category that is shown again");
categories().Item(3).IsFiltered = true;
categories().Item(3).IsFiltered = false;

// Shapes can be drawn on a chart.
const box = chart.Shapes.AddTextbox(1, 10, 20, 100, 30);
box.TextFrame.TextRange.Text = "Best year";
chart.Shapes.AddLine(0, 0, 72, 72);
same([chart.Shapes.Count, chart.Shapes.Item(1).TextFrame.TextRange.Text, chart.Shapes.Item(1).Left, chart.Shapes.Item(2).Width], "2,Best year,10,72", "shapes on the chart");
deck.Undo();
same(chart.Shapes.Count, 1, "number of shapes on the chart");
chart.Shapes.Item(1).Duplicate();
same(chart.Shapes.Item(2).TextFrame.TextRange.Text, "Best year", "copy of a shape on the chart");
fails(() => chart.Shapes.AddTable(2, 2, 0, 0, 100, 100));
chart.Export(arguments[0] + "/chart.png");

const pie = slide.Shapes.AddChart2(-1, 5, 0, 0, 200, 200, true).Chart.SeriesCollection(1);
pie.HasDataLabels = true;
pie.HasLeaderLines = true;
same(pie.HasLeaderLines, true, "lines to labels");
fails(() => first().HasLeaderLines = true);

pie.LeaderLines.Format.Line.Weight = 2;
same([pie.LeaderLines.Format.Line.Weight, pie.DataLabels().Type], "2,2", "look of lines to labels");
pie.DataLabels(2).Type = 3;
pie.DataLabels().ShowCategoryName = true;
same([pie.DataLabels(1).Type, pie.DataLabels(2).Type], "0,5", "kinds of labels");
pie.DataLabels().CloneDataLabel(2);
pie.Points(2).HasDataLabel = true;
same([pie.DataLabels(1).Type, pie.DataLabels(2).Type], "5,5", "labels like another one");

// A pie beside another one for its small slices.
const split = slide.Shapes.AddChart2(-1, 68, 0, 0, 300, 200, true).Chart.SeriesCollection(1);
same([1, 2, 3, 4].map(n => split.Points(n).SecondaryPlot), "false,false,true,true", "slices of the second pie");
split.Points(1).SecondaryPlot = true;
split.Points(4).SecondaryPlot = false;
same([1, 2, 3, 4].map(n => split.Points(n).SecondaryPlot), "true,false,true,false", "slices that were moved to the second pie");

// Words of all kinds, turned and moved.
const figures = slide.Shapes.AddChart2(-1, 51, 0, 0, 400, 300, true).Chart, axis = figures.Axes(2);
axis.HasTitle = true;
axis.AxisTitle.Text = "Tons";
same(axis.AxisTitle.Orientation, 90, "title of an upright axis");
axis.AxisTitle.Orientation = -4128;
same([axis.AxisTitle.Orientation, axis.AxisTitle.Width > axis.AxisTitle.Height], "-4128,true", "level title of an upright axis");
axis.AxisTitle.Orientation = 30;
same(axis.AxisTitle.Orientation, 30, "title of an axis in degrees");
axis.DisplayUnit = -3;
axis.HasDisplayUnitLabel = true;
same(axis.DisplayUnitLabel.Text, "Thousands", "label of a unit");
axis.DisplayUnitLabel.Text = "in thousands";
same(axis.DisplayUnitLabel.Text, "in thousands", "words of one's own for a unit");
const trend = figures.SeriesCollection(1).Trendlines().Add(-4132);
same(figures.Legend.LegendEntries().Count, 4, "legend with a trend line");
fails(() => trend.DataLabel);
trend.DisplayEquation = true;
trend.DataLabel.Text = "steady";
fails(() => trend.DataLabel.ShowValue = true); // files have no word for it
same([trend.Name, trend.DataLabel.Name, axis.DisplayUnitLabel.Name], "Linear (Series 1),TextS1T1,DispUnitLabel 0", "names around a trend line");
trend.DisplayEquation = false;
trend.DisplayEquation = true;
same([trend.DataLabel.IsTrendlineLabel, trend.DataLabel.Text.startsWith("y = ")], "true,true", "label of a trend line");
trend.DataLabel.NumberFormat = "0.000";
same(/^y = -?\d\.\d{3}x [+-] \d\.\d{3}$/.test(trend.DataLabel.Text), true, "pattern of an equation");
figures.Legend.LegendEntries(2).Font.Size = 20;
same([figures.Legend.LegendEntries(2).Font.Size, figures.Legend.LegendEntries(1).Font.Size == 20], "20,false", "size of one entry");
figures.Legend.LegendEntries(2).Delete();
same([figures.Legend.LegendEntries().Count, figures.Legend.LegendEntries(3).EntryText], "4,Series 3", "legend without an entry");
fails(() => figures.Legend.LegendEntries(2).Font);
figures.Legend.Shadow = true;
same(figures.Legend.Shadow, true, "shadow of the legend");
figures.SeriesCollection(1).Formula = "=SERIES(Sheet1!$C$1,Sheet1!$A$2:$A$5,Sheet1!$D$2:$D$5,1)";
same(figures.SeriesCollection(1).Name, figures.SeriesCollection(2).Name, "series by its formula");
figures.ChartArea.Left = 55;
same(figures.ChartArea.Left, 55, "place of a chart");
figures.Export(arguments[0] + "/figures.png");

// Parts of a title have formats of their own, like those of any text.
const heading = figures.ChartTitle;
heading.Text = "=Sheet1!$C$1";
same([heading.Text, heading.Formula1], "Series 2,=Sheet1!$C$1", "title with the words of a cell");
heading.Text = "Tons\rof fish";
same(JSON.stringify(heading.Text), '"Tons\\rof fish"', "title of two lines");
heading.Text = "Tons of fish";
const words = heading.Format.TextFrame2.TextRange;
words.Characters(6, 2).Font.UnderlineStyle = 2;
words.Characters(1, 4).Font.Size = 30;
same([words.Text, words.Characters(6, 1).Font.UnderlineStyle, words.Characters(9, 4).Font.UnderlineStyle, words.Characters(9, 4).Font.Size], ["Tons of fish", 2, 0, 18],
    "formats of a title");
heading.Characters(9, 4).Font.Color = 0xFF;
heading.Characters(9, 4).Text = "cod";
same([heading.Text, heading.Characters(9, 3).Font.Color, heading.Characters(1, 4).Font.Size], ["Tons of cod", 0xFF, 30], "title with another word");
same([words.InsertAfter("!").Text, words.InsertAfter("").Text, words.Text], "Tons of cod!,,Tons of cod!", "what inserting answers");
words.Font.Size = 31;
same([heading.Font.Size, heading.Characters().Font.Size], "31,31", "size of a title, whoever set it");
heading.Text = "A longer title than before";
same(words.Text, heading.Text, "title that was taken before");
heading.Format.TextFrame2.Orientation = 2;
same([heading.Orientation, heading.Format.TextFrame2.Orientation], "90,2", "upright title");
deck.Undo();
same(heading.Format.TextFrame2.Orientation, 1, "title that is level again");
fails(() => words.Words(1, 1));
fails(() => figures.SeriesCollection(1).Format.TextFrame2);
axis.TickLabels.Format.TextFrame2.TextRange.Font.Bold = -1;
same(axis.TickLabels.Font.Bold, true, "bold numbers at an axis");

// Raised edges, and signs at points.
figures.SeriesCollection(1).Format.ThreeD.BevelTopType = 3;
same(figures.SeriesCollection(1).Format.ThreeD.BevelTopType, 3, "edges of bars");
fails(() => figures.SeriesCollection(1).Format.MarkerFill);

figures.PlotArea.Format.Line.Visible = 0;
same([figures.PlotArea.Format.Line.Weight, figures.PlotArea.Format.Line.Style], [-2147483904, -2], "a border that doesn't show");
figures.PlotArea.InnerLeft = -50;
figures.PlotArea.Width = 5000;
const chartWidth = figures.ChartArea.Width, field = figures.PlotArea;
same([field.Width === field.InnerWidth, Math.round(2 * field.Left), Math.round(2 * (chartWidth - field.InnerLeft - field.Width)) >= 3], [true, 3, true], "a plot up to the edges");
axis.TickLabels.Format.TextFrame2.Orientation = 2;
same(axis.TickLabels.Orientation, -4171, "upright numbers at an axis");
axis.TickLabels.Orientation = -4105;

// The older formats are others for the same looks.
const plot = figures.PlotArea, styles = [];
for (const style of [-4142, 1, -4118, -4115, 4, 5, -4105]) {
    plot.Border.LineStyle = style;
    styles.push(plot.Border.LineStyle);
}
same(styles, "-4142,1,-4118,-4115,4,5,-4105", "styles of a border");
plot.Fill.Patterned(5);
plot.Fill.BackColor.RGB = 0x00AA55;
plot.Fill.ForeColor.SchemeColor = 5;
same([plot.Fill.Pattern, plot.Format.Fill.BackColor.RGB, plot.Fill.ForeColor.SchemeColor], [5, 0x00AA55, 5], "colours of a pattern");
plot.Format.Fill.Background();
same([plot.Format.Fill.Type, plot.Format.Fill.Visible], [5, -1], "a plot that shows the ground of the slide");
plot.Format.Fill.Solid();
same(plot.Format.Fill.Type, 1, "a plot of one colour");
fails(() => plot.Format.Fill.RotateWithObject = 2);

// Each direction of error bars, and the lines of each group, for themselves.
const points = slide.Shapes.AddChart2(-1, -4169, 0, 0, 200, 200, true).Chart.SeriesCollection(1);
points.ErrorBar(1, 2, 1, 3);
points.ErrorBar(-4168, 3, 1, 4);
same([points.ErrorBars.Direction, points.ErrorBars.Include, points.ErrorBars.Value], [-4168, 3, 4], "error bars along x");
points.ErrorBars.Delete();
same([points.ErrorBars.Direction, points.ErrorBars.Include, points.ErrorBars.Value], [1, 2, 3], "upright error bars");
points.ErrorBar(-4168, 3, 1, 4);
points.ChartType = 51;
same([points.ErrorBars.Direction, points.ErrorBars.Value], [1, 3], "error bars of columns");
const lines = slide.Shapes.AddChart2(-1, 4, 0, 0, 200, 200, true).Chart;
lines.SeriesCollection(1).AxisGroup = 2;
lines.ChartGroups(1).HasDropLines = lines.ChartGroups(2).HasDropLines = true;
lines.ChartGroups(2).DropLines.Format.Line.Weight = 5;
same([lines.ChartGroups(1).DropLines.Format.Line.Weight, lines.ChartGroups(2).DropLines.Format.Line.Weight], "0.75,5", "drop lines");
lines.SeriesCollection(2).AxisGroup = 2;
fails(() => lines.SeriesCollection(3).AxisGroup = 2); // the first axes would go
same([lines.HasAxis(1), lines.Axes().Count], "true,3", "axes of a chart with second ones");
lines.SetHasAxis(1, 2, true);
same(lines.Axes(1, 2).Top < lines.Axes(1, 1).Top, true, "second categories above");
const signs = lines.SeriesCollection(3);
signs.MarkerStyle = 1;
signs.MarkerSize = 20;
signs.MarkerStyle = -4105;
same(signs.MarkerSize, 7, "size of automatic signs");
const slices = slide.Shapes.AddChart2(-1, 69, 0, 0, 200, 200, true).Chart.SeriesCollection(1);
slices.Points(2).Format.Fill.ForeColor.RGB = 0xFF;
slices.Points(1).Explosion = 0;
same([1, 2, 3].map(n => slices.Points(n).Explosion), "0,15,15", "slices that say nothing themselves");
slices.Format.Fill.ForeColor.RGB = 0xFF00;
slices.HasDataLabels = true;
slices.DataLabels(2).Font.Size = 30;
slices.DataLabels().Font.Size = 20;
same([slices.Points(1).Format.Fill.ForeColor.RGB, slices.Points(2).Format.Fill.ForeColor.RGB, slices.DataLabels(2).Font.Size], [0xFF00, 0xFF00, 20], "look of all slices at once");
const shapes = slide.Shapes.Count;
lines.Delete();
same(slide.Shapes.Count, shapes - 1, "number of shapes without the deleted chart");

// Radars show what others do.
const radar = slide.Shapes.AddChart2(-1, 81, 0, 0, 300, 300, true).Chart, spokes = radar.ChartGroups(1);
radar.SeriesCollection(1).HasDataLabels = true;
spokes.RadarAxisLabels.Font.Size = 20;
same([radar.SeriesCollection(1).DataLabels(2).Text, spokes.RadarAxisLabels.Font.Size], "4.1,20", "words of a radar");
spokes.HasRadarAxisLabels = false;
fails(() => spokes.RadarAxisLabels);
radar.Export(arguments[0] + "/radar.png");

// Families as older scripts name them, and sets of colours.
const old = slide.Shapes.AddChart2(-1, 51, 0, 0, 300, 200, true).Chart;
same([old.Type, old.SubType, old.SelectedElement.HasTitle, old.ParentShape.HasChart], "3,1,true,-1", "family of columns");
old.Type = 2;
old.SubType = 3;
same([old.ChartType, old.Type, old.SubType], "59,2,3", "family of bars");
fails(() => old.Type = -4102);
old.ChartColor = 15;
same(old.ChartColor, 15, "set of colours");
deck.Undo();
same(old.ChartColor, 10, "set of colours after undoing");

// Points stay points when the chart gets another style.
for (const type of [-4169, 88]) {
    const points = slide.Shapes.AddChart2(-1, type, 0, 0, 300, 200).Chart, line = () => points.SeriesCollection(1).Format.Line.Visible;
    same([points.ChartStyle = 2, points.ChartType, line()], [2, type, 0], "points in another style");
}

// Elements by their numbers, ready layouts, and all of it at once.
const plain = slide.Shapes.AddChart2(-1, 51, 0, 0, 300, 200, true).Chart, sold = plain.SeriesCollection(1);
for (const [element, read, expected] of [
    [0, () => plain.HasTitle, false], [103, () => plain.Legend.Position, -4131], [331, () => plain.Axes(2).HasMinorGridlines, true],
    [352, () => plain.HasAxis(2), false], [502, () => plain.DataTable.ShowLegendKey, true], [211, () => sold.DataLabels().Format.AutoShapeType, 105],
    [318, () => plain.HasTitle, false], [702, () => sold.ErrorBars.Type, 2] ]) {
    plain.SetElement(element);
    same(read(), expected, "element " + element);
}
fails(() => plain.SetElement(302));
plain.ApplyLayout(2);
same([plain.HasTitle, plain.Legend.Position, sold.HasDataLabels, plain.HasAxis(2), plain.HasDataTable], "true,-4160,true,false,false", "chart in another layout");
fails(() => plain.ApplyLayout(12));
sold.DataLabels().RangeFormula = "=Sheet1!$A$2:$A$5";
sold.DataLabels().ShowRange = true;
same([sold.DataLabels().RangeFormula, sold.DataLabels(2).Text], "=Sheet1!$A$2:$A$5,Category 2; 4.1", "labels with words of other cells");
plain.ChartWizard("Sheet1!$A$1:$C$4", 8, 2, 2, 1, 1, false, "Trade", "Region", "Tons");
same([plain.SeriesCollection().Count, plain.ChartGroups().Count, plain.ChartGroups(2).AxisGroup, plain.HasLegend, plain.ChartTitle.Text, plain.Axes(2).AxisTitle.Text],
    "2,2,2,false,Trade,Tons", "chart from the wizard");

fails(() => chart.SetElement(3));
fails(() => first().AxisGroup = 3);

// A template passes looks on, not data.
const look = arguments[0] + "/look.crtx", other = slide.Shapes.AddChart2(-1, 5, 0, 0, 200, 200, true).Chart;
other.SeriesCollection(1).Points(1).Format.Fill.ForeColor.RGB = 0x445566;
other.SeriesCollection(1).Points(2).Format.Fill.UserPicture(arguments[0] + "/figures.png");
other.SaveChartTemplate(look);
chart.ApplyChartTemplate(look);
same([chart.ChartType, first().Points(1).Format.Fill.ForeColor.RGB, first().Values.join(" ")], [5, 0x445566, "3.2 4.1 2.7 4.8"], "chart after a template");
same(first().Points(2).Format.Fill.Type, 6, "fill with a picture of the template");
deck.Undo();
fails(() => chart.ApplyChartTemplate(arguments[0] + "/none"));
const titled = (title, unit) => {
    const made = slide.Shapes.AddChart2(-1, 51, 0, 0, 200, 200, true).Chart;
    made.HasTitle = made.Axes(2).HasTitle = true;
    made.ChartTitle.Text = title;
    made.Axes(2).AxisTitle.Text = unit;
    return made;
};
const house = titled("Trade", "Thousand euros"), guests = titled("Guests", "Persons"), bare = slide.Shapes.AddChart2(-1, 51, 0, 0, 200, 200, true).Chart;
house.ChartTitle.Font.Size = 31;
house.Axes(2).AxisTitle.Font.Size = 9;
house.SeriesCollection(1).HasDataLabels = true;
house.SeriesCollection(1).Points(1).DataLabel.Text = "99 euros";
house.SaveChartTemplate(look);
guests.ApplyChartTemplate(look);
bare.ApplyChartTemplate(look);
same([guests.ChartTitle.Text, guests.ChartTitle.Font.Size, guests.Axes(2).AxisTitle.Text, guests.Axes(2).AxisTitle.Font.Size], "Guests,31,Persons,9", "own words in the template's look");
same(guests.SeriesCollection(1).Points(1).DataLabel.Text, guests.SeriesCollection(1).Values[0], "own figures in its labels");
same([bare.Axes(2).HasTitle, bare.HasTitle && bare.ChartTitle.Text === "Trade"], "false,false", "words about other data");

const spread = slide.Shapes.AddChart(51, 20, 20, 600, 400), wide = spread.Chart, only = wide.SeriesCollection(1);
while (wide.SeriesCollection().Count > 1)
    wide.SeriesCollection(2).Delete();
only.Values = [0, 1, 10, 100];
wide.Axes(2).ScaleType = -4133;
same(wide.Axes(2).MinimumScale, 1, "logarithmic axis over a zero");
only.Name = "A name that takes more than one line";
only.HasDataLabels = true;
only.DataLabels().ShowSeriesName = true;
same(only.DataLabels(1).Text, only.Name + "; 0", "words of a label that is wrapped");
wide.HasTitle = true;
const usual = wide.ChartTitle.Left;
wide.ChartTitle.Left = 5;
wide.SetElement(2);
same(wide.ChartTitle.Left, usual, "a title that goes back above its chart");
wide.ChartType = 65;
only.Format.Fill.ForeColor.RGB = 0x556677;
same(only.Format.MarkerFill.ForeColor.RGB, 0x556677, "the signs of a line, which has no inside");
spread.Delete();

const marked = slide.Shapes.AddChart2(-1, 65, 10, 10, 300, 200, true), line = marked.Chart.SeriesCollection(1);
line.Format.Line.Weight = 3;
line.MarkerSize = 8;
deck.PageSetup.SetSlideDimensions(480, 270, 0);
same([line.Format.Line.Weight, line.MarkerSize, marked.Chart.SeriesCollection(2).MarkerSize], [1.5, 4, 3], "lines and signs on a smaller slide");
deck.Undo();
marked.Delete();
const hills = slide.Shapes.AddChart2(-1, 83, 10, 10, 300, 200, true), hill = hills.Chart.SeriesCollection(1);
fails(() => hill.HasDataLabels = true, "labels on a surface");
fails(() => hill.ApplyDataLabels());
fails(() => hill.Points(1).Format.Fill.ForeColor.RGB = 0x112233, "the colour of a surface's point");
hills.Delete();

first().Values = [1, 2, 3, 4];
chart.ChartTitle.Text = "Kept";
first().Format.Fill.ForeColor.RGB = 0x112233;
deck.SaveAs(file);
deck.Close();
const copy = Application.Presentations.Open(file).Slides(1).Shapes(1).Chart;
same([copy.SeriesCollection().Count, copy.FullSeriesCollection().Count], "2,3", "hidden series of the saved file");
same(copy.Shapes.Item(1).TextFrame.TextRange.Text, "Best year", "text box on the chart of the saved file");
copy.FullSeriesCollection(2).IsFiltered = false;
same(copy.SeriesCollection(2).Name, "Series 2", "series shown in another run");
same([copy.ChartTitle.Text, copy.SeriesCollection(1).Values.join(""), copy.SeriesCollection(1).Format.Fill.ForeColor.RGB], ["Kept", "1234", 0x112233],
    "chart of the saved file");
Application.Presentations(1).Close();

// As other new texts, those of charts suit slides as small as labels, and posters.
for (const [width, height] of [[240, 135], [3000, 1700]]) {
    const other = Application.Presentations.Add(0), shapes = other.Slides.Add(1, 12).Shapes;
    other.PageSetup.SetSlideDimensions(width, height, 0);
    const size = shapes.AddTextbox(1, 0, 0, width / 5, height / 5).TextFrame.TextRange.Font.Size;
    const legend = shapes.AddChart2(-1, 51, 0, 0, width * 0.9, height * 0.9).Chart.Legend.Font.Size;
    same(Math.round(legend / size * 18), 12, "letters of a new chart on a slide " + width + " points wide");
    same(size > 18, width > 960, "letters of a text box there");
    other.Close();
}
