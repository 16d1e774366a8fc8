// Charts: kinds, data, elements and looks, each change undone and redone; saved and opened again. Argument: a folder.
function same(actual, expected, what) {
    if (String(actual) !== String(expected))
        throw new Error("wrong " + what + ": “" + actual + "”, not “" + expected + "”");
}
function fails(action) {
    try {
        action();
    } catch (error) {
        return;
    }
    throw new Error("should have failed: " + action);
}
const file = arguments[0] + "/charts.pptx";
const deck = Application.Presentations.Add(0), slide = deck.Slides.Add(1, 12);
const frame = slide.Shapes.AddChart2(-1, 51, 50, 60, 400, 300, true), chart = frame.Chart;
same([frame.HasChart, chart.ChartType, chart.SeriesCollection().Count, chart.HasTitle, chart.HasLegend], "-1,51,3,true,true", "a new chart");
fails(() => slide.Shapes.AddChart2(-1, 12345, 50, 60, 400, 300, true));

const first = () => chart.SeriesCollection(1), value = () => chart.Axes(2), category = () => chart.Axes(1);
// [what is done, what it reads before, and then]
const changes = [
    [() => chart.ChartType = 5, () => chart.ChartType, 51, 5],
    [() => chart.HasTitle = false, () => chart.HasTitle, true, false],
    [() => chart.ChartTitle.Text = "Sales & more", () => chart.ChartTitle.Text, "Chart Title", "Sales & more"],
    [() => chart.Legend.Position = -4160, () => chart.Legend.Position, -4107, -4160],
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
    [() => first().Format.Line.Weight = 3, () => first().Format.Line.Weight, 0.75, 3],
    [() => first().Trendlines().Add(3, 3), () => first().Trendlines().Count, 0, 1],
    [() => first().HasErrorBars = true, () => first().HasErrorBars, false, true],
    [() => value().MaximumScale = 9, () => value().MaximumScale + " " + value().MaximumScaleIsAuto, "6 true", "9 false"],
    [() => value().HasMajorGridlines = false, () => value().HasMajorGridlines, true, false],
    [() => value().TickLabels.NumberFormat = "0.00", () => value().TickLabels.NumberFormat, "General", "0.00"],
    [() => category().HasTitle = true, () => category().HasTitle, false, true],
    [() => category().ReversePlotOrder = true, () => category().ReversePlotOrder, false, true],
    [() => chart.ChartGroups(1).GapWidth = 40, () => chart.ChartGroups(1).GapWidth, 120, 40],
    [() => chart.ChartArea.Font.Size = 20, () => chart.Legend.Font.Size, 12, 20],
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
fails(() => chart.SetElement(3));
fails(() => first().AxisGroup = 3);

// A template passes looks on, not data.
const look = arguments[0] + "/look.crtx", other = slide.Shapes.AddChart2(-1, 5, 0, 0, 200, 200, true).Chart;
other.SeriesCollection(1).Points(1).Format.Fill.ForeColor.RGB = 0x445566;
other.SaveChartTemplate(look);
chart.ApplyChartTemplate(look);
same([chart.ChartType, first().Points(1).Format.Fill.ForeColor.RGB, first().Values.join(" ")], [5, 0x445566, "3.2 4.1 2.7 4.8"], "chart after a template");
deck.Undo();
fails(() => chart.ApplyChartTemplate(arguments[0] + "/none"));

first().Values = [1, 2, 3, 4];
chart.ChartTitle.Text = "Kept";
first().Format.Fill.ForeColor.RGB = 0x112233;
deck.SaveAs(file);
deck.Close();
const copy = Application.Presentations.Open(file).Slides(1).Shapes(1).Chart;
same([copy.ChartTitle.Text, copy.SeriesCollection(1).Values.join(""), copy.SeriesCollection(1).Format.Fill.ForeColor.RGB], ["Kept", "1234", 0x112233],
    "chart of the saved file");
Application.Presentations(1).Close();
