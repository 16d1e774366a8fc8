// Plays recordings (vyn --record=FILE) in the whole program, each in a new presentation. Argument: their folder.
const results = {
    write_a_talk: [["Our year", "What came"], ["Results", "Sales\rNorth\rCosts"]],
    give_the_show: [["First shown", ""], ["Second", ""]],
};
for (const name in results) {
    const deck = Application.Presentations.Add(-1);
    replay(arguments[0] + "/" + name + ".xml");
    const texts = [];
    for (let i = 1; i <= deck.Slides.Count; ++i)
        texts.push([1, 2].map(n => deck.Slides(i).Shapes(n).TextFrame.TextRange.Text));
    if (JSON.stringify(texts) !== JSON.stringify(results[name]))
        throw new Error(name + " made " + JSON.stringify(texts));
    if (Application.SlideShowWindows.Count)
        throw new Error(name + " leaves a show behind");
    deck.Saved = true;
    deck.Close();
}
