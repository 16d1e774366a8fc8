// Commands that macros know from older programs take back what people did to single shapes of a diagram, each its own part.
const deck = Application.Presentations.Add(), shapes = deck.Slides.Add(1, vyLayoutBlank).Shapes;
const staff = shapes.AddShape(1, 60, 60, 600, 400);
staff.TextFrame.TextRange.Text = "boss\r1\r2";
for (const i of [2, 3])
    staff.TextFrame.TextRange.Paragraphs(i).IndentLevel = 2;
staff.ConvertTextToSmartArt([...Application.SmartArtLayouts].find(layout => layout.Id.endsWith(":organisation")));
const chart = shapes(1), boss = () => chart.SmartArt.Nodes(1).Shape;
const seen = () => [Math.round(boss().Left), boss().Fill.ForeColor.RGB, boss().TextFrame.TextRange.Font.Size];
const usual = seen();
boss().Left += 50;
boss().Fill.ForeColor.RGB = 0x123456;
boss().TextFrame.TextRange.Font.Size = 7;
const own = seen();
const parts = { AutoLayout: 0, UseAutoFormat: 1, AutoFormat: 1, FitText: 2 };
for (const name of Object.keys(parts).flatMap(part => ["OrgChart" + part, "Diagram" + part]).filter(name => name !== "DiagramFitText")) {
    chart.Select();
    runCommand(name);
    const part = parts[name.replace(/OrgChart|Diagram/, "")];
    same(seen(), own.map((value, i) => i === part ? usual[i] : value), name);
    deck.Undo();
    same(seen(), own, name + ", undone");
}
chart.Select();
runCommand("OrgChartAutoFormat", 2);
same(chart.Diagram.StyleIndex, 2, "a look of the gallery");
