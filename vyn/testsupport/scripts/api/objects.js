// A deck with a bit of everything, and what the list of all members says of an object.
function makeDeck() {
    const deck = Application.Presentations.Add();
    const title = deck.Slides.Add(1, vyLayoutTitle), body = deck.Slides.Add(2, vyLayoutObject), s = deck.Slides.Add(3, vyLayoutBlank);
    title.Shapes(1).TextFrame.TextRange.Text = "Title of the deck";
    body.Shapes(2).TextFrame.TextRange.Text = "one two\rthree\rfour";
    const box = s.Shapes.AddShape(1, 50, 50, 100, 60), oval = s.Shapes.AddShape(9, 200, 50, 100, 60);
    box.TextFrame.TextRange.Text = "boxed";
    box.TextFrame.Ruler.TabStops.Add(1, 40);
    box.ActionSettings(1).Hyperlink.Address = "http://localhost/";
    oval.Fill.TwoColorGradient(1, 1);
    const table = s.Shapes.AddTable(3, 3, 50, 150, 300, 90).Table;
    for (let i = 0; i < 9; ++i)
        table.Cell(1 + i % 3, 1 + i / 3 | 0).Shape.TextFrame.TextRange.Text = "cell";
    const chart = s.Shapes.AddChart2(201, 51, 400, 50, 300, 200).Chart;
    chart.HasTitle = true;
    chart.SeriesCollection(1).HasDataLabels = true;
    const link = s.Shapes.AddConnector(1, 0, 0, 50, 50);
    link.ConnectorFormat.BeginConnect(box, 1);
    s.Shapes.Range([s.Shapes.AddShape(1, 10, 300, 40, 40).Name, s.Shapes.AddShape(1, 60, 300, 40, 40).Name]).Group();
    s.TimeLine.MainSequence.AddEffect(box, 10);
    s.Comments.Add(10, 10, "Ann", "A", "looks good");
    s.Tags.Add("KEY", "value");
    s.SlideShowTransition.Hidden = true;
    deck.SectionProperties.AddBeforeSlide(2, "second");
    deck.SlideShowSettings.NamedSlideShows.Add("short", [s.SlideID]);
    deck.PrintOptions.Ranges.Add(1, 2);
    deck.Saved = true;
    return deck;
}

const isObject = value => typeof value === "function";
function kindOf(object) {
    const kind = String(object).split(" “")[0];
    return api[kind] ? kind : "Zav" + kind;
}
function membersOf(kind) {
    const all = [];
    for (let face = api[kind]; face; face = api[face.base])
        all.push(...face.members.filter(member => !all.some(own => own[0] === member[0] && own[1] === member[1])));
    return all;
}
