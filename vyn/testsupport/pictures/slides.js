// Slides as people make them, painted into a folder. Arguments: the folder, and that of the designs.
const [folder, designs] = arguments;
const blank = 12, title = 1, content = 2, twoParts = 29;

function paint(name, design, layout, fill) {
    const deck = Application.Presentations.Add();
    const slide = deck.Slides.Add(1, layout);
    if (design)
        deck.ApplyTemplate(designs + "/" + design + ".potx");
    fill(slide, (number, text) => slide.Shapes(number).TextFrame.TextRange.Text = text);
    slide.Export(folder + "/" + name + ".png", "PNG", 480, 270);
    deck.Saved = true;
    deck.Close();
}

paint("title", "Harbour", title, (slide, write) => {
    write(1, "Wind and water");
    write(2, "What the coast gives us\nSpring 2027");
});
paint("levels", "Brick", content, (slide, write) => {
    write(1, "Levels, numbers and a word that is important");
    write(2, "First things first\nWith a reason\nAnd one more\nThen the rest, in a line that is too long for the slide and goes on below\nLast");
    const text = slide.Shapes(2).TextFrame.TextRange;
    text.Paragraphs(2).IndentLevel = text.Paragraphs(3).IndentLevel = 2;
    text.Paragraphs(4).ParagraphFormat.Bullet.Type = text.Paragraphs(5).ParagraphFormat.Bullet.Type = 2;
    text.Paragraphs(1).Words(2).Font.Bold = text.Paragraphs(5).Font.Italic = true;
    slide.Shapes(1).TextFrame.TextRange.Words(9).Font.Underline = true;
});
paint("tongues", "Brick", content, (slide, write) => {
    write(1, "漢字とかな、と English");
    write(2, "שלום עולם 2027\nمرحبا بالعالم\nΚαλημέρα κόσμε\nПривет, мир");
});
paint("shapes", "", blank, slide => {
    const kinds = [1, 5, 9, 7, 92, 33, 21, 13, 106, 61, 14, 164];
    kinds.forEach((kind, i) => {
        const shape = slide.Shapes.AddShape(kind, 40 + i % 4 * 225, 30 + Math.floor(i / 4) * 170, 180, 130);
        shape.Fill.ForeColor.ObjectThemeColor = 5 + i % 6;
        shape.Rotation = i * 7;
        if (i % 3 === 0)
            shape.Fill.TwoColorGradient(1 + i / 3, 1);
        if (i % 3 === 1)
            shape.Shadow.Type = 21;
        if (i % 3 === 2)
            shape.Fill.Transparency = 0.4;
        shape.Line.Weight = 1 + i / 2;
        shape.Line.DashStyle = 1 + i % 8;
        shape.TextFrame.TextRange.Text = "Shape " + (i + 1);
    });
    const line = slide.Shapes.AddLine(30, 520, 930, 15);
    line.Line.EndArrowheadStyle = 2;
});
paint("table", "Meadow", blank, slide => {
    const table = slide.Shapes.AddTable(5, 4, 60, 50, 840, 400).Table;
    for (let row = 1; row <= 5; ++row) {
        for (let column = 1; column <= 4; ++column)
            table.Cell(row, column).Shape.TextFrame.TextRange.Text = row === 1 ? "Quarter " + column : String(row * column * 125);
    }
    table.Cell(5, 1).Merge(table.Cell(5, 2));
});
[["columns", 51], ["lines", 65], ["pie", 5]].forEach(([name, kind]) => paint(name, "Graphite", blank, slide => {
    slide.Shapes.AddChart(kind, 40, 30, 880, 480);
}));
paint("diagram", "Orchid", twoParts, (slide, write) => {
    write(1, "Three steps");
    const art = slide.Shapes.AddSmartArt();
    ["Look", "Think", "Do"].forEach((word, i) => art.SmartArt.AllNodes(i + 1).TextFrame2.TextRange.Text = word);
});
