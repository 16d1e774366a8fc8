// Effects follow what happens to their texts, shapes and diagrams, and undo brings all back. Argument: a folder to write to.
const deck = Application.Presentations.Add(0), slide = deck.Slides.Add(1, 12), shapes = slide.Shapes;
const main = slide.TimeLine.MainSequence;
const starts = () => [...main].map(effect => effect.DisplayName + effect.Timing.TriggerType).join(" ");

const box = shapes.AddShape(1, 100, 100, 300, 200), words = box.TextFrame.TextRange;
words.Text = "a\rb\rc";
main.AddEffect(box, 10, 2, 1, false, -1);
const name = box.Name + ": Shape ";
const changes = [
    [() => words.Paragraphs(2).IndentLevel = 2, name + "1 a1 b2 c1", "a deeper paragraph"],
    [() => words.Paragraphs(2).InsertAfter("d\r"), name + "1 a1 b1 d1 c1", "a new paragraph"],
    [() => box.Fill.Visible = false, name + "1 a1 b1 c1", "a box that still has a line"],
    [() => main.ConvertToAnimateInReverse(main.Item(1), true), name + "1 c1 b1 a1", "a text from its end"],
];
const before = starts();
for (const [change, expected, what] of changes) {
    change();
    same(starts(), expected, what);
    deck.Undo();
    same(starts(), before, what + ", undone");
}
box.Fill.Visible = false;
box.Line.Visible = false;
same(starts(), "a1 b1 c1", "a text without a box");
box.Fill.Visible = true;
same(starts(), before, "a text that has its box again");

// A text comes letter by letter in all of its effects.
while (main.Count)
    main.Item(1).Delete();
const come = main.AddEffect(box, 10, 0, 1, false, -1), go = main.AddEffect(box, 1, 0, 1, true, -1);
come.EffectInformation.TextUnitEffect = 1;
same([go.EffectInformation.TextUnitEffect, go.EffectInformation.TextUnitDelay], "1,0", "letters of the other effect");
const third = main.AddEffect(box, 54, 0, 1, false, -1);
same([third.EffectInformation.TextUnitEffect], "0", "a colour of the box");

// Points of diagrams
while (main.Count)
    main.Item(1).Delete();
const diagram = shapes.AddSmartArt(undefined, 100, 100, 300, 200), art = diagram.SmartArt;
[...art.AllNodes].forEach((node, i) => node.Text = "stuvwxyz"[i]);
main.AddEffect(diagram, 10, 1, 1, false, -1);
const count = main.Count;
art.Nodes.Add().Text = "new";
same([main.Count > count, main.Item(main.Count).Timing.TriggerType], "true,2", "effects after a new point");
art.AllNodes(art.AllNodes.Count).Delete();
same(main.Count, count, "effects after deleting it");
