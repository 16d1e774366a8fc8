// Two decks that differ in one value give a report with that value alone. Argument: a folder.
const folder = arguments[0], before = folder + "/before.pptx", after = folder + "/after.pptx", report = folder + "/report.txt";
const deck = Application.Presentations.Add(0), slide = deck.Slides.Add(1, 2);
const box = slide.Shapes.AddShape(1, 20, 300, 120, 80), words = slide.Shapes(2).TextFrame.TextRange;
words.Text = "One\rTwo\rThree";
const table = slide.Shapes.AddTable(3, 3, 200, 300, 200, 90).Table;
const chart = slide.Shapes.AddChart2(-1, 51, 420, 300, 200, 150, true).Chart;
const group = slide.Shapes.Range([slide.Shapes.AddShape(1, 0, 0, 20, 20).Name, slide.Shapes.AddShape(9, 30, 0, 20, 20).Name]).Group();
const effect = slide.TimeLine.MainSequence.AddEffect(box, 10);
effect.EffectInformation.SoundEffect.Name = "chimes.wav";
// Two seconds of silence.
writeFile(folder + "/still.wav", "RIFF\x64\x3f\0\0WAVEfmt \x10\0\0\0\x01\0\x01\0\x40\x1f\0\0\x40\x1f\0\0\x01\0\x08\0data\x40\x3f\0\0" + "@".repeat(0x3f40));
const sound = slide.Shapes.AddMediaObject(folder + "/still.wav");
deck.SaveAs(before);

const changes = [
    () => box.Fill.ForeColor.RGB = 0x3366CC,
    () => box.Line.Weight = 5,
    () => box.Shadow.Visible = -1,
    () => box.Rotation = 30,
    () => box.AlternativeText = "A box",
    () => words.Paragraphs(2).Font.Bold = -1,
    () => words.Paragraphs(1).ParagraphFormat.Alignment = 2,
    () => words.Paragraphs(1).ParagraphFormat.Bullet.Visible = 0, // the master has some
    () => words.Characters(1, 3).Text = "Six",
    () => words.Characters(words.Length - 1, 2).Font.Italic = -1,
    () => table.Cell(2, 2).Shape.Fill.ForeColor.RGB = 0x00AA55,
    () => table.Cell(1, 3).Shape.TextFrame.TextRange.Text = "Cell",
    () => table.LastRow = true,
    () => table.Columns(1).Width = 90,
    () => table.Cell(3, 1).Merge(table.Cell(3, 2)),
    () => chart.SeriesCollection(2).Format.Fill.ForeColor.RGB = 0x445566,
    () => chart.Axes(2).MaximumScale = 9,
    () => chart.ChartData.Workbook.Worksheets(1).Range("B2").Value = 8,
    () => group.GroupItems(1).Fill.ForeColor.RGB = 0x112233,
    () => effect.Timing.TriggerDelayTime = 3,
    () => effect.EffectInformation.SoundEffect.Name = "applause.wav",
    () => sound.MediaFormat.StartPoint = 1000,
    () => slide.SlideShowTransition.EntryEffect = 1793,
    () => slide.SlideShowTransition.AdvanceOnTime = -1,
    () => slide.SlideShowTransition.Hidden = -1,
    () => slide.NotesPage.Shapes(2).TextFrame.TextRange.Text = "Say it slowly",
    () => slide.Comments.Add(10, 10, "Ann", "A", "Really?"),
    () => box.ActionSettings(1).Hyperlink.Address = "https://example.org/",
    () => deck.PageSetup.FirstSlideNumber = 4,
    () => deck.SlideMaster.Shapes(1).Left += 20,
    () => deck.SlideMaster.Theme.ThemeColorScheme.Colors(5).RGB = 0x010203,
];
for (const change of changes) {
    change();
    deck.SaveCopyAs(after);
    same(Application.Presentations.Compare(before, after, report), true, "answer after change " + (changes.indexOf(change) + 1));
    if (/StartPoint/.test(change))
        same(/^\S+trimStart\t\(0.0+->1000.0+\)\n/.test(readFile(report)), true, "report of a cut: " + readFile(report));
    deck.Undo();
}
same(Application.Presentations.Compare(after, after, report), false, "answer for one and the same deck");
// What looks the same is the same, wherever its format comes from.
words.Font.Size = words.Font.Size;
deck.SaveCopyAs(after);
same(Application.Presentations.Compare(before, after, report), false, "answer for a size that was inherited");
deck.Close();
// Nor does it matter what every saved file has: templates bring no pages for notes and handouts.
const design = Application.Service("{4A5AB84A-CEF0-4656-B7D4-770ACCD32313}").GetDesignPath(2, 0);
const drawn = Application.Presentations.Open(design, "", "", -1, 0, 0);
drawn.SaveCopyAs(after);
drawn.Close();
same(Application.Presentations.Compare(design, after, report), false, "answer for a template and its copy");
