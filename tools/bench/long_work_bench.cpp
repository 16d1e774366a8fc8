// What once held the window for seconds. Work for four times as much may take four times as long.
#include "tools/bench/bench_script.h"

#include <QCoreApplication>
#include <QImage>

#include <benchmark/benchmark.h>

namespace {

/// What all of them begin with.
QByteArray begin(const TestProgram &program, const benchmark::State &state)
{
    // A script that starts with this adds a new presentation on each run and can use deck, slide,
    // count, folder and designs. Both paths are filled in by one call of arg(), so a percent sign
    // in the first cannot be mistaken for the place of the second.
    return QStringLiteral("const deck = Application.Presentations.Add(0), slide = deck.Slides.Add(1, 12), count = %1, folder = '%2/', designs = '%3/';")
        .arg(state.range(0)).arg(program.folder.path(), QCoreApplication::applicationDirPath() + QStringLiteral("/../share/vyn/templates/vyn/Designs")).toUtf8();
}

// Starting the program and writing the script stay outside the loop. What begin() puts in front of
// the work, a new deck with one slide, is part of the time.
void longWork(benchmark::State &state, const char *work)
{
    const TestProgram program;
    const BenchScript script(program, begin(program, state) + work);
    for (auto _ : state) {
        // Marks the benchmark as failed, so that a script that stopped early does not pass for a
        // fast one.
        if (!script.run())
            state.SkipWithError("the script failed");
    }
}

/// Changes all of a deck that was just opened: nobody has looked at its slides.
void changeAll(benchmark::State &state, const char *work)
{
    // Three scripts share one program: the first saves a deck, the second opens it, and only the
    // third is timed. All of them are written to the same bench.js, so each must have run before
    // the next is constructed, which overwrites it.
    const TestProgram program;
    const QByteArray start = begin(program, state);
    // Slides are inserted from position 1 on, so the one that begin() made ends up last and the
    // deck has count + 1 slides. Just count of them hold the text.
    const BenchScript make(program,
        start + "for (let i = 1; i <= count; ++i) deck.Slides.Add(i, 2).Shapes(2).TextFrame.TextRange.Text = 'Some words\\rand more';"
        "deck.SaveAs(folder + 'deck.pptx'); deck.Close();");
    bool isGood = make.run();
    const BenchScript open(program, start + "deck.Close(); Application.Presentations.Open(folder + 'deck.pptx');");
    // Does not try to open the file if it could not be made. The failure is reported in the loop
    // below.
    isGood = isGood && open.run();
    // Closes the empty deck that start has added once more, then takes the one that the script
    // before left open.
    const BenchScript change(program, start + "deck.Close(); const all = Application.Presentations(1);" + work);
    for (auto _ : state) {
        if (!isGood || !change.run())
            state.SkipWithError("the script failed");
    }
}

/// Noise, so that no decoder has it easy.
void savePhoto(const QString &path)
{
    QImage photo(4000, 3000, QImage::Format_RGB32);
    // A fixed start gives the same picture every time. The product wraps around at 32 bits, as
    // unsigned numbers may, and the shift keeps the top five bits, so blue jumps about between 0
    // and 31. Red and green rise evenly from 0 to 249 across and down the picture.
    uint32_t value = 1;
    for (int y = 0; y < photo.height(); ++y) {
        // Format_RGB32 holds each pixel in 32 bits, laid out as QRgb, which is what allows this
        // cast.
        auto *line = reinterpret_cast<QRgb *>(photo.scanLine(y));
        for (int x = 0; x < photo.width(); ++x)
            line[x] = qRgb(x / 16, y / 12, int((value = value * 1664525 + 1013904223) >> 27));
    }
    photo.save(path, "JPEG", 90);
}

void compressPhotos(benchmark::State &state)
{
    const TestProgram program;
    savePhoto(program.file("photo.jpg"));
    // Each picture is one wider than the last, from 200 to 247 for 48 of them, so no two ask for
    // the same size. Inserting them is timed along with compressing.
    const BenchScript script(program,
        begin(program, state) + "for (let i = 0; i < count; ++i) slide.Shapes.AddPicture(folder + 'photo.jpg', 0, -1, 0, 0, 200 + i, 150);"
        "deck.Service('{4589D371-2ED8-4D7E-B319-8A93487AD623}').CompressPictures(150);");
    for (auto _ : state) {
        if (!script.run())
            state.SkipWithError("the script failed");
    }
}
// Real time also counts waiting and the work of other threads, which the processor time of the
// main thread would leave out.
BENCHMARK(compressPhotos)->Arg(12)->Arg(48)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

/// Copying them is what takes long.
void albumAsPpt(benchmark::State &state)
{
    const TestProgram program;
    savePhoto(program.file("photo.jpg"));
    QFile first(program.file("photo.jpg"));
    const QByteArray photo = first.open(QFile::ReadOnly) ? first.readAll() : QByteArray();
    // The number makes the bytes of each file differ although all show the same picture, so a
    // store that compares contents cannot keep them as one.
    for (int i = 0; i < state.range(0); ++i) {
        QFile other(program.folder.filePath(QStringLiteral("photo%1.jpg").arg(i)));
        if (other.open(QFile::WriteOnly))
            other.write(photo + QByteArray::number(i)); // behind the end of the picture
    }
    const BenchScript script(program,
        begin(program, state) + "for (let i = 0; i < count; ++i) deck.Slides.Add(i + 1, 12).Shapes.AddPicture(folder + 'photo' + i + '.jpg', 0, -1, 0, 0, 700, 500);"
        "deck.SaveAs(folder + 'album.ppt', 1);");
    for (auto _ : state) {
        if (!script.run())
            state.SkipWithError("the script failed");
    }
}
BENCHMARK(albumAsPpt)->Arg(12)->Arg(48)->Iterations(1)->Unit(benchmark::kMillisecond)->UseRealTime();

// Runs before main(), as registering has to be over when the benchmarks are started. The tables
// are gone by the time the work is done, but their strings are literals and stay valid, so plain
// pointers can be handed on.
const bool registered = [] {
    // Counts and positions in the scripts depend on each other. In "slides", the position to
    // delete must exist among those left: in round 3000 of 4000 it is 1001, with 1002 slides still
    // there. In "replaceWords", each hundredth entry is a paragraph break and each other tenth one
    // is 'place', so 100,000 entries hold 1,000 breaks and 9,000 words to replace.
    const struct { const char *name, *work; int most; } works[] = {
        { "effects", "const box = slide.Shapes.AddShape(1, 100, 100, 200, 80);"
                     "for (let i = 0; i < count; ++i) slide.TimeLine.MainSequence.AddEffect(box, 10, 0, 1, false, -1);", 400 },
        { "effectsByLetters", "const box = slide.Shapes.AddTextbox(1, 100, 100, 200, 80); box.TextFrame.TextRange.Text = 'Some words that come by letters';"
                              "for (let i = 0; i < count; ++i) {"
                              "const settings = slide.TimeLine.MainSequence.AddEffect(box, 10, 0, 3, false, -1).EffectInformation;"
                              "settings.TextUnitEffect = 1; settings.SoundEffect.Name = 'Applause'; }", 200 },
        { "paragraphs", "const text = slide.Shapes.AddTextbox(1, 10, 10, 600, 400).TextFrame.TextRange;"
                        "text.Text = Array.from({ length: count }, (x, i) => 'Paragraph ' + i).join('\\r');"
                        "for (let i = 1; i <= count; ++i) text.Paragraphs(i).Font.Bold = -1;", 1000 },
        { "design", "for (let i = 1; i <= count; ++i) deck.Slides.Add(i, 2).Shapes(2).TextFrame.TextRange.Text = 'Some words\\rand more';"
                    "deck.ApplyTemplate(designs + 'Brick.potx');", 2000 },
        { "paste", "for (let i = 0; i < count; ++i) slide.Shapes.AddShape(1, i % 70 * 10, i / 10, 8, 6);"
                   "slide.Shapes.Range().Copy(); deck.Slides.Add(2, 12).Shapes.Paste();", 4000 },
        { "chart", "const sheet = slide.Shapes.AddChart2(-1, 51, 0, 0, 700, 500, true).Chart.ChartData.Workbook.Worksheets('Sheet1');"
                   "sheet.Range('A1:I' + (count + 1)).Value = Array.from({ length: count + 1 }, (x, r) => Array.from({ length: 9 }, (y, c) => r && c ? r % 7 + c : 'x' + r + c));"
                   "slide.Shapes(1).Chart.SetSourceData('Sheet1!$A$1:$I$' + (count + 1), 2);"
                   "slide.Export(folder + 'chart.png', 'png', 1280, 720);", 3000 },
        { "noisyLine", "const sheet = slide.Shapes.AddChart2(-1, 4, 0, 0, 700, 500, true).Chart.ChartData.Workbook.Worksheets('Sheet1');"
                       "sheet.Range('A1:B' + (count + 1)).Value = Array.from({ length: count + 1 }, (x, i) => ['x' + i, i * 7919 % 997]);"
                       "slide.Shapes(1).Chart.SetSourceData('Sheet1!$A$1:$B$' + (count + 1), 2);"
                       "slide.Export(folder + 'chart.png', 'png', 1280, 720);", 10000 },
        { "chartCells", "const sheet = slide.Shapes.AddChart2(-1, 51, 0, 0, 700, 500, true).Chart.ChartData.Workbook.Worksheets('Sheet1');"
                        "for (let i = 0; i < count; ++i) sheet.Cells(i / 4 + 2, i % 4 + 1).Value = i % 4 ? i % 9 : 'x' + i;", 8000 },
        { "slides", "for (let i = 1; i <= count; ++i) deck.Slides.Add(i % 50 + 1, 2);"
                    "for (let i = 1; i <= count; ++i) deck.Slides(i).MoveTo(count + 1 - i);"
                    "for (let i = 1; i <= count; ++i) deck.Slides(count % i + 1).Delete();", 4000 },
        { "pasteBeside", "for (let i = 0; i < count; ++i) slide.Shapes.AddShape(1, i % 70 * 10, i / 10, 8, 6);"
                         "slide.Shapes.Range().Copy(); slide.Shapes.Paste(); slide.Shapes.Paste();", 8000 },
        { "replaceWords", "slide.Shapes.AddTextbox(1, 10, 10, 600, 400).TextFrame.TextRange.Text = Array.from({ length: count }, (x, i) => i % 100 ? i % 10 ? 'word' : 'place' : '\\r').join(' ');"
                          "deck.FindText('place').ReplaceAll('town');", 100000 },
        { "wordByWord", "const text = slide.Shapes.AddTextbox(1, 10, 10, 600, 400).TextFrame.TextRange;"
                        "text.Text = Array.from({ length: count }, (x, i) => i % 100 ? 'word' : '\\r').join(' ');"
                        "for (let i = 1; i < count; i += 20) text.Words(i).Text = 'other ';", 40000 },
        { "chartPoints", "const chart = slide.Shapes.AddChart2(-1, 51, 0, 0, 700, 500, true).Chart, sheet = chart.ChartData.Workbook.Worksheets('Sheet1');"
                         "sheet.Range('A1:B' + (count + 1)).Value = Array.from({ length: count + 1 }, (x, i) => ['x' + i, i % 7]);"
                         "chart.SetSourceData('Sheet1!$A$1:$B$' + (count + 1), 2);"
                         "for (let i = 1; i <= count; i += 5) chart.SeriesCollection(1).Points(i).Format.Fill.ForeColor.RGB = i;", 1000 },
        { "chartFormulas", "const sheet = slide.Shapes.AddChart2(-1, 51, 0, 0, 700, 500, true).Chart.ChartData.Workbook.Worksheets('Sheet1');"
                           "for (let i = 2; i < count; ++i) { sheet.Cells(i, 2).Value = i; sheet.Cells(i, 3).Value = '=B' + i + '*2'; }", 1600 },
        { "tableCells", "const size = Math.sqrt(count), cells = slide.Shapes.AddTable(size, size, 0, 0, 900, 500).Table;"
                        "for (let i = 0; i < count; ++i) cells.Cell(Math.floor(i / size) + 1, i % size + 1).Shape.TextFrame.TextRange.Text = 'cell ' + i;", 4900 },
    };
    // Each work runs with a quarter of its count and with all of it. Both must suit the script:
    // "tableCells" takes the square root for its rows and columns, and 4900 and 1225 give 70 and
    // 35. Another count there has to be a square too, and so does its quarter.
    for (const auto &work : works) {
        benchmark::RegisterBenchmark((std::string("longWork/") + work.name).c_str(), longWork, work.work)
            ->Arg(work.most / 4)->Arg(work.most)->Iterations(1)->Unit(benchmark::kMillisecond);
    }
    // These follow the start of changeAll(), where all is the opened deck. "replace" throws unless
    // there was one hit for each slide that was given text.
    const struct { const char *name, *work; } changes[] = {
        { "replace", "if (all.FindText('more').ReplaceAll('less') != count) throw 'not all';" },
        { "design", "all.ApplyTemplate(designs + 'Brick.potx');" },
    };
    for (const auto &change : changes) {
        // One iteration is a must, not only a matter of time: after the first, no 'more' is left
        // to find, and "replace" would throw.
        benchmark::RegisterBenchmark((std::string("changeAll/") + change.name).c_str(), changeAll, change.work)
            ->Arg(500)->Arg(2000)->Iterations(1)->Unit(benchmark::kMillisecond);
    }
    return true;
}();

}
