// The presentation that window_picture.py shows.
function slide(deck, layout, title) {
    const made = deck.Slides.Add(deck.Slides.Count + 1, layout);
    made.Shapes(1).TextFrame.TextRange.Text = title;
    return made;
}

function show(designs) {
    const deck = Application.ActivePresentation;
    while (deck.Slides.Count)
        deck.Slides(1).Delete();
    deck.ApplyTemplate(designs + "/Harbour.potx");
    slide(deck, 1, "City Bikes").Shapes(2).TextFrame.TextRange.Text = "What we learned in the first year";

    const rides = slide(deck, 11, "People ride to work, not for fun");
    const chart = rides.Shapes.AddChart2(-1, 51, 70, 130, 540, 340, true).Chart;
    chart.HasTitle = false;
    const cells = chart.ChartData.Workbook.Worksheets(1);
    [["", "Work", "Shopping", "Leisure"], ["Spring", 310, 120, 90], ["Summer", 340, 150, 180], ["Autumn", 320, 110, 80], ["Winter", 240, 80, 30]]
        .forEach((row, i) => row.forEach((value, k) => value === "" || (cells.Range("ABCD"[k] + (i + 1)).Value = value)));
    [["1.2 million", "rides"], ["9 of 10", "before or after work"], ["3 stations", "hold a third of all"]].forEach(([number, words], i) => {
        const box = rides.Shapes.AddShape(5, 650, 140 + 112 * i, 240, 92);
        box.Fill.ForeColor.ObjectThemeColor = 5 + i;
        box.Line.Visible = false;
        const text = box.TextFrame.TextRange;
        text.Text = number + "\n" + words;
        text.Font.Size = 16;
        text.Paragraphs(1).Font.Size = 26;
        text.Paragraphs(1).Font.Bold = true;
    });

    for (const [title, words] of [["What the second year needs", "Stations at both ends of each tram line\nBikes that carry a child\nOne ticket for bike, bus and tram"],
        ["Next steps", "Ask the council in March\nBuild in May\nRide in June"]])
        slide(deck, 2, title).Shapes(2).TextFrame.TextRange.Text = words;
    Application.ActiveWindow.View.GotoSlide(2);
    rides.Shapes(3).Select();
}
