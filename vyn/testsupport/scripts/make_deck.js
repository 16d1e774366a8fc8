// A deck as a script would make it, saved, opened again and compared. Argument: a folder to write to.
function check(condition, what) {
    if (!condition)
        throw new Error("wrong: " + what);
}

const folder = arguments[0], colors = [0x3366CC, 0x33CC66, 0xCC6633];
const deck = Application.Presentations.Add();
check(deck.Slides.Count === 0, "a new deck is empty");
for (let i = 1; i <= 10; ++i) {
    const slide = deck.Slides.Add(i, i === 1 ? vyLayoutTitle : vyLayoutObject);
    slide.Name = "Page " + i;
    slide.Shapes(1).TextFrame.TextRange.Text = "Title " + i;
    const body = slide.Shapes(2).TextFrame.TextRange;
    body.Text = "first\nsecond\nthird";
    body.Paragraphs(2).IndentLevel = 2;
    body.Paragraphs(3).Font.Bold = true;
    const box = slide.Shapes.AddShape(5, 50 + 10 * i, 300, 120, 60);
    box.Name = "Box";
    box.Fill.ForeColor.RGB = colors[i % 3];
    box.Rotation = 5 * i;
    const oval = slide.Shapes.AddShape(9, 500, 300, 80, 80);
    oval.Name = "Oval";
    oval.Fill.ForeColor.ObjectThemeColor = 5 + i % 6; // the accents
}
deck.Slides(3).Export(folder + "/picture.png", "", 200);
deck.Slides(2).Shapes.AddPicture(folder + "/picture.png", 0, -1, 400, 200);
deck.Slides(10).MoveTo(2);
check(deck.Slides(2).Name === "Page 10", "the moved slide");
deck.SaveAs(folder + "/deck.pptx");
deck.ExportToPdf(folder + "/deck.pdf");
deck.Close();

const again = Application.Presentations.Open(folder + "/deck.pptx");
check(again.Slides.Count === 10, "ten slides");
for (const slide of again.Slides) {
    const number = Number(slide.Name.slice(5));
    const box = slide.Shapes("Box"), body = slide.Shapes(2).TextFrame.TextRange;
    check(slide.Shapes(1).TextFrame.TextRange.Text === "Title " + number, "title of " + slide.Name);
    check(body.Paragraphs(2).IndentLevel === 2, "level on " + slide.Name);
    check(body.Paragraphs(3).Font.Bold && !body.Paragraphs(1).Font.Bold, "bold on " + slide.Name);
    check(box.Fill.ForeColor.RGB === colors[number % 3], "colour on " + slide.Name);
    check(slide.Shapes("Oval").Fill.ForeColor.ObjectThemeColor === 5 + number % 6, "theme colour on " + slide.Name);
    check(number === 1 || body.Paragraphs(1).ParagraphFormat.Bullet.Visible, "bullets on " + slide.Name);
    check(Math.abs(box.Rotation - 5 * number) < 0.01 && Math.abs(box.Left - 50 - 10 * number) < 0.1, "place on " + slide.Name);
}
check(again.Slides(3).Shapes.Count === 5, "the picture");
print("made, saved and found again");
