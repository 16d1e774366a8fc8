// The program's own eye on files: reads decks and paints their slides without a window. See kUsage.
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/stream.h"
#include "core/markup/filter_service.h"
#include "core/markup/snapshot.h"
#include "core/markup/package.h"
#include "core/runtime/log.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/io/compare/comparers.h"
#include "vyn/io/filters/file_types.h"
#include "vyn/io/filters/filter_service.h"
#include "vyn/io/pdf/pdf_exporter.h"
#include "vyn/model/document/presentation_for_tests.h"
#include "vyn/shell/startup/parts.h"
#include "vyn/show/player/slide_morph.h"
#include "vyn/show/player/slide_scene.h"
#include "vyn/show/player/transition_painter.h"
#include "vyn/testsupport/edits/random_edits.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"
#include "vyn/view/printing/print_agent.h"

#include <QCommandLineParser>
#include <QDir>
#include <QElapsedTimer>
#include <QFileInfo>
#include <QGuiApplication>
#include <QJsonDocument>
#include <QJsonObject>
#include <QPainter>
#include <QProcess>
#include <QTemporaryDir>

#include <cmath>
#include <cstdio>
#include <functional>

using zbase::tv_stdptr;

namespace {

// Opens decks, then paints, plays, edits, saves or exports them as asked, and prints what that
// took as a line of JSON for each file. `main` starts the program again with `--one` for each file
// and passes the child's output on; the child turns its options into a `Task`, and `check` carries
// that out on a `Deck`. The steps in `check` share one deck and one timer, so their order decides
// what each number means and in what state the deck is saved or painted. `--compare` goes another
// way: it opens two decks in the first process and only tells their differences.
tagFILTERMEDIUM fileMedium(const QString &path)
{
    tagFILTERMEDIUM medium;
    medium.kind = MediumFile;
    medium.name = bstrFrom(path);
    return medium;
}

// One document with the generator that paints its slides. Loading happens in the constructor and
// can fail; the object exists even then, so callers ask `isOpen()` before they play, edit, save or
// compare.
class Deck {
public:
    /// `problem` is what a person would be told.
    Deck(const QString &path, QString *problem);
    ~Deck()
    {
        // The generator was made from the document, so it goes while the document is still there.
        m_pictures.reset();
    }

    bool isOpen() const { return m_isOpen; }
    IPresentation *document() const { return m_document.document.get(); }
    int slideCount() const
    {
        int count = 0;
        m_document->slides()->getCount(&count);
        return count;
    }
    QImage paint(int index, int width);
    /// Moments of transitions and animations. Answers the milliseconds of the slowest one.
    qint64 play(int count, int width);
    bool save(const QString &path);
    bool exportPdf(const QString &path);

    // The deck as a save would write it, or nothing when that fails. `edit()` takes this before
    // the edits and after undoing them.
    QByteArray bytes();
    /// Answers what went wrong. `target` gets the deck as it is before all is undone, and `look` may look at it.
    QString edit(unsigned seed, int count, const QString &target, const std::function<void()> &look);
    // Later saves then write every page from the model, also those that are still as they were
    // read. It has to come before the save that it is meant for.
    void forgetOrigins() { RandomEdits::forgetOrigins(m_document.document.get()); }

private:
    HRESULT save(tagFILTERMEDIUM &medium, uint32_t format);
    QSize pixels(int width) const;

    TestPresentation m_document;
    // Made by the first `paint()` and kept for the next ones; `play()` works with a generator of
    // its own.
    std::unique_ptr<SlideImgGenerator> m_pictures;
    bool m_isOpen = false;
};

// Loads the file and gathers what the runtime reports meanwhile. When loading fails, the gathered
// messages give way to a single one that names the reason.
Deck::Deck(const QString &path, QString *problem)
{
    // Static, so that the observer needs no capture and may outlive this constructor. The list is
    // not emptied between decks: the problem of a second deck in the same process also holds the
    // messages of the first.
    static QStringList told;
    zrt::setProblemObserver([](const QString &message) { told.append(message); });
    const tagFILTERMEDIUM medium = fileMedium(path);
    const KFilterMediumGuardian guardian(const_cast<tagFILTERMEDIUM &>(medium));
    const HRESULT result
        = KVynFilterService::load(&medium, nullptr, static_cast<IPresentation *>(m_document.document.get()));
    m_isOpen = SUCCEEDED(result);
    *problem = told.join(QLatin1Char('\n'));
    if (!m_isOpen) {
        // The filter answers only with a result code, so the package is opened once more to learn
        // the reason. A missing password overrules what the package says, and a package without a
        // fault of its own is reported as having no presentation.
        opc::PackageFault fault = opc::PackageFault::None;
        opc::Package::open(path, &fault);
        fault = result == IoPasswordNeeded ? opc::PackageFault::Encrypted : fault;
        *problem = opc::faultMessage(fault == opc::PackageFault::None ? opc::PackageFault::NoPresentation : fault, path);
    }
}

bool Deck::exportPdf(const QString &path)
{
    PrintJob job;
    job.wholePage = true;
    return SUCCEEDED(KVynPdfExporter(m_document.document.get()).ExportPdfFile(path, job, nullptr));
}

// The ending of the path chooses the format. A type that is unknown, can't be saved or has no
// filter falls back to the same format that `bytes()` uses.
bool Deck::save(const QString &path)
{
    const FileType *type = fileType(formatOfPath(path));
    tagFILTERMEDIUM medium = fileMedium(path);
    return SUCCEEDED(save(medium, type && type->directions & FilterSave && type->filterId ? type->filterId : 0xFFF00001));
}

// Finds the module that writes the format, resolves its export function by name and lets that
// write to the medium. Both `save(path)` and `bytes()` end here, one with a file and the other
// with a stream. The format must be one that `fileTypeById` knows, for its answer is used at once.
HRESULT Deck::save(tagFILTERMEDIUM &medium, uint32_t format)
{
    KModule module(QLatin1String(fileTypeById(format)->writingModule()));
    auto *write = module.load() ? module.resolve<FilterSnapshot>("filterpluginExportSnapshot") : nullptr;
    const KFilterMediumGuardian guardian(medium);
    return writeNow(write, format, nullptr, static_cast<IPresentation *>(m_document.document.get()), &medium);
}

QByteArray Deck::bytes()
{
    tv_stdptr<IStream> stream;
    createStreamOnBytes({}, stream.put());
    tagFILTERMEDIUM medium;
    medium.kind = MediumStream;
    // The medium gets a reference of its own through the detached copy. `stream` keeps another,
    // with which the written bytes are read after the save.
    medium.stream = tv_stdptr<IStream>(stream).detach();
    return SUCCEEDED(save(medium, 0xFFF00001)) ? readWholeStream(stream.get()) : QByteArray();
}

/// Between two saved decks.
static QString difference(const QByteArray &before, const QByteArray &after)
{
    // If either side is no readable package, the loop has nothing to go through and the comparison
    // of all bytes at the end decides. Names of both sides are taken, so a part that only the
    // later deck has is looked at too.
    const auto old = opc::Package::fromBytes(before), now = opc::Package::fromBytes(after);
    for (const QString &part : old && now ? old->namesWithLists() + now->namesWithLists() : QStringList()) {
        const QByteArray was = old->read(part), is = now->read(part);
        // Offset of the first byte that differs. The message shows up to 60 bytes before it and
        // 120 in all: a difference at 200 shows bytes 140 to 259, one at 10 starts at 0.
        const int at = int(std::mismatch(was.begin(), was.end(), is.begin(), is.end()).first - was.begin());
        if (was != is) {
            return QStringLiteral("after all edits were undone, %1 differs: %2 -> %3")
                .arg(part, QString::fromUtf8(was.mid(std::max(0, at - 60), 120)),
                    QString::fromUtf8(is.mid(std::max(0, at - 60), 120)));
        }
    }
    // All parts were equal here, so bytes that still differ come from how the package is put
    // together.
    return before == after ? QString() : QStringLiteral("the order of parts differs after all edits were undone");
}

// Takes the bytes, makes the edits, saves to `target`, lets `look` paint, undoes everything and
// compares the bytes. Saving and painting come before the undo because they are meant to meet the
// edited deck. The first problem wins: after one, nothing is undone or compared, but `look` is
// still called.
QString Deck::edit(unsigned seed, int count, const QString &target, const std::function<void()> &look)
{
    const QByteArray before = bytes();
    RandomEdits edits(m_document.document.get(), m_document.tool.get(), seed);
    QString problem = edits.run(count);
    if (problem.isEmpty() && !target.isEmpty() && !save(target))
        problem = QStringLiteral("“%1” can't be saved after the edits").arg(target);
    look();
    if (problem.isEmpty())
        problem = edits.undoAll();
    return problem.isEmpty() ? difference(before, bytes()) : problem;
}

// Height follows the proportions of the page: 720 wide gives 405 for a page of 16:9. It is at
// least 1, so that a very flat page still gives a picture.
QSize Deck::pixels(int width) const
{
    const QSizeF page = getSlideSizeF(m_document.document.get());
    return { width, std::max(1, qRound(width * page.height() / page.width())) };
}

QImage Deck::paint(int index, int width)
{
    if (!m_pictures)
        m_pictures = std::make_unique<SlideImgGenerator>(m_document.document.get(), ImageView);
    return paintSlide(m_pictures.get(), m_document->slides()->item(index), pixels(width));
}

// Goes through the slides as a show would and times only the painting of single frames; building
// the scenes is left out. Two things pass from slide to slide: `shown`, the last picture of the
// slide before, and `left`, its objects for a morph.
qint64 Deck::play(int count, int width)
{
    SlideImgGenerator generator(m_document.document.get());
    const QSize size = pixels(width);
    QImage shown;
    SlideMoment left;
    qint64 slowest = 0;
    const auto measure = [&slowest](const std::function<void()> &paint) {
        QElapsedTimer timer;
        timer.start();
        paint();
        slowest = std::max(slowest, timer.elapsed());
    };
    for (int i = 0; i < std::min(count, slideCount()); ++i) {
        ISlide *slide = m_document->slides()->item(i);
        const SlideScene scene(&generator, slide, size, 1, true);
        const int effect = slideTransition(slide).effect;
        TransitionFrame frame { shown, scene.picture({}), { {}, size }, effect, 0, 1, isMorph(effect) ? std::make_shared<SlideMorph>(left, scene.apart(&generator)->moment({})) : nullptr };
        // Paints three frames, at 0.1, 0.5 and 0.9; the next value would be 1.3 and ends the loop.
        for (frame.progress = 0.1; frame.progress < 1; frame.progress += 0.4) {
            measure([&] {
                QImage picture(size, QImage::Format_ARGB32_Premultiplied);
                QPainter painter(&picture);
                paintTransition(&painter, frame);
            });
        }
        // Grows by one entry for each step and is never emptied within a slide, so each picture
        // also contains what the earlier steps did.
        std::vector<PlayedStep> played;
        const SlideTimeLine &line = scene.timeLine();
        for (int sequence = 0; line.has(sequence, 0); ++sequence) {
            for (int step = 0; line.has(sequence, step); ++step) {
                played.push_back({ sequence, step });
                // The last part is 1, so the step is settled when the next one begins. That time
                // is also kept as `followedAt`.
                for (const double part : { 0.1, 0.5, 1. }) {
                    played.back().time = part * line.settledAfter(sequence, step);
                    measure([&] { shown = scene.picture(played); });
                }
                played.back().followedAt = played.back().time;
            }
        }
        shown = scene.picture(played);
        // The moment of a morph is taken only when the next slide asks for one; otherwise an empty
        // one replaces it, so nothing old is carried further.
        const bool isTurned = i + 1 < slideCount() && isMorph(slideTransition(m_document->slides()->item(i + 1)).effect);
        left = isTurned ? scene.apart(&generator)->moment(played) : SlideMoment();
    }
    return slowest;
}

constexpr char kUsage[] =
    "Reads decks and paints their slides without a window. Prints a line of JSON for each file: file, "
    "slides, open_ms, first_ms (to the first slide painted), pictures_ms, shows_ms, frame_ms (the slowest of the show), "
    "save_ms, pdf_ms, peak_mb, error.";

/// The most memory that this process ever had.
double peakMegabytes()
{
    // Linux tells the peak in kB on the line "VmHWM:", whose six characters are skipped. 204800 kB
    // become 200; without that line the answer is 0.
    QFile status("/proc/self/status");
    status.open(QIODevice::ReadOnly);
    const QByteArray text = status.readAll();
    const int at = text.indexOf("VmHWM:");
    return at < 0 ? 0 : text.mid(at + 6, text.indexOf("kB", at) - at - 6).trimmed().toDouble() / 1024;
}

void print(const QJsonObject &line)
{
    std::puts(QJsonDocument(line).toJson(QJsonDocument::Compact).constData());
    // Into a pipe the output is buffered. Flushing at once keeps this line even if a later file
    // ends the process.
    std::fflush(stdout);
}

// What the options ask for. `main` fills it by position, so a new member needs its value at the
// same place there.
struct Task {
    QString pictures, save, pdf; ///< folders, or the name of the written file; empty: none
    int width = 0, slides = 0;
    unsigned seed = 0;
    int edits = 0;
    bool rewrite = false;
    bool reread = false;
    QString through; ///< ending of the format
    bool asOldPrograms = false;
    bool shows = false;
};

/// What is left of the deck in a file of that kind.
std::unique_ptr<Deck> throughFormat(Deck &deck, const QString &ending, bool asOldPrograms, QString *error)
{
    // The folder goes when the function returns. The deck is read in the return statement, thus
    // while the file still exists.
    const QTemporaryDir folder;
    const QString path = folder.filePath(QLatin1String("deck.") + ending);
    deck.forgetOrigins();
    if (!deck.save(path)) {
        *error = QStringLiteral("The deck can't be saved as %1.").arg(ending);
        return std::make_unique<Deck>(QString(), error);
    }
    QFile file(path);
    if (asOldPrograms && file.open(QIODevice::ReadWrite)) {
        // They see none of the markup that is kept in small packages and pieces.
        QByteArray bytes = file.readAll();
        // Both replacements are as long as what they replace. Offsets in the file stay right, and
        // writing from the start covers the old contents exactly.
        bytes.replace("PK\3\4", "--\3\4").replace("PIECE", "-----");
        file.seek(0);
        file.write(bytes);
        file.close();
    }
    return std::make_unique<Deck>(path, error);
}

// Carries out the task on one file and prints one line, followed by the differences if the deck
// was read again. Problems go into the line and don't stop the later steps; of several, the last
// one is told.
void check(const QString &file, const Task &task)
{
    const QString &folder = task.pictures;
    const int width = task.width, count = task.slides;
    QElapsedTimer timer;
    timer.start();
    QJsonObject line { { "file", file }, { "error", QJsonValue::Null } };
    QString error;
    auto opened = std::make_unique<Deck>(file, &error);
    QString lost;
    // The trip through another file comes first, so all later steps see the deck that came back.
    // Without `--through` the deck's own ending is used, or pptx when that is no known format. The
    // trip counts in `open_ms`.
    if ((task.reread || !task.through.isEmpty()) && opened->isOpen()) {
        const QString own = formatOfPath(file) ? QFileInfo(file).suffix() : QStringLiteral("pptx");
        auto again = throughFormat(*opened, task.through.isEmpty() ? own : task.through, task.asOldPrograms, &error);
        lost = again->isOpen() ? differences(opened->document(), again->document()) : QString();
        line["differences"] = lost.count(QLatin1Char('\n'));
        opened = std::move(again);
    }
    Deck &deck = *opened;
    line["slides"] = deck.slideCount();
    line["open_ms"] = timer.elapsed();
    if (deck.slideCount())
        deck.paint(0, width);
    // The timer still runs from the start, so this includes `open_ms`.
    line["first_ms"] = timer.elapsed();
    // Painting all is a function because its time differs: at once without edits, otherwise from
    // within `edit()`, before the undo. "a.b.pptx" gives "a.b-1.png", "a.b-2.png" and so on.
    const auto paintAll = [&] {
        timer.restart();
        for (int n = 0; !folder.isEmpty() && n < std::min(count, deck.slideCount()); ++n) {
            const QString picture =
                QStringLiteral("%1/%2-%3.png").arg(folder, QFileInfo(file).completeBaseName()).arg(n + 1);
            if (!deck.paint(n, width).save(picture))
                error = QStringLiteral("“%1” can't be written.").arg(picture);
        }
        line["pictures_ms"] = folder.isEmpty() ? 0 : timer.elapsed();
    };
    if (!task.edits)
        paintAll();
    if (task.shows && deck.isOpen()) {
        timer.restart();
        line["frame_ms"] = deck.play(count, width);
        line["shows_ms"] = timer.elapsed();
    }
    const QString target
        = QFileInfo(task.save).isDir() ? task.save + QLatin1Char('/') + QFileInfo(file).fileName() : task.save;
    // Before `edit()`, so that the bytes before and after the edits are both written from the
    // model.
    if (task.rewrite)
        deck.forgetOrigins();
    if (task.edits && deck.isOpen()) {
        // With edits the saving happens inside, while they are in place, and no `save_ms` is
        // reported. The PDF below is made after the undo.
        if (const QString fault = deck.edit(task.seed, task.edits, target, paintAll); !fault.isEmpty())
            error = fault;
    } else if (!target.isEmpty() && deck.isOpen()) {
        timer.restart();
        if (!deck.save(target))
            error = QStringLiteral("“%1” can't be saved.").arg(target);
        line["save_ms"] = timer.elapsed();
    }
    if (!task.pdf.isEmpty() && deck.slideCount()) {
        const QString pdf = QFileInfo(task.pdf).isDir()
            ? QStringLiteral("%1/%2.pdf").arg(task.pdf, QFileInfo(file).completeBaseName())
            : task.pdf;
        timer.restart();
        if (!deck.exportPdf(pdf))
            error = QStringLiteral("“%1” can't be written.").arg(pdf);
        line["pdf_ms"] = timer.elapsed();
    }
    line["peak_mb"] = std::round(peakMegabytes() * 10) / 10;
    if (!error.isEmpty())
        line["error"] = error;
    print(line);
    std::fputs(lost.toUtf8().constData(), stdout);
}

/// The exit code: 0 when nothing differs.
int compare(const QString &first, const QString &second)
{
    QString problem;
    const Deck one(first, &problem), other(second, &problem);
    // The added line break keeps the report from being empty, so a deck that can't be opened gives
    // 1 as well.
    const QString report = one.isOpen() && other.isOpen() ? differences(one.document(), other.document()) : problem + QLatin1Char('\n');
    std::fputs(report.toUtf8().constData(), stdout);
    return report.isEmpty() ? 0 : 1;
}

}

int main(int argc, char **argv)
{
    // Qt reads this when the application is made; without it a display would be needed.
    qputenv("QT_QPA_PLATFORM", "offscreen");
    QGuiApplication application(argc, argv);
    registerParts();
    QCommandLineParser parser;
    parser.setApplicationDescription(kUsage);
    parser.addHelpOption();
    parser.addOptions({ { "pictures", "Write NAME-1.png, NAME-2.png ... to a folder.", "DIR" },
        { "width", "Width of the pictures in pixels.", "PIXELS", "720" },
        { "slides", "At most so many pictures of each file.", "N", "1000000" },
        { "shows", "Play as many slides with their transitions and animations." },
        { "save", "Write the deck to that file, or to that folder under its own name.", "PATH" },
        { "pdf", "Write a PDF to that file, or to that folder under the deck's name.", "PATH" },
        { "edit", "Make so many random edits, save and paint with them, undo them all and compare.", "SEED:COUNT" },
        { "rewrite", "Save every page from the model, also those that are as they were read." },
        { "reread", "Save every page from the model, read it again and tell what differs, value by value." },
        { "through", "The same in another format; everything else is done with what is left of the deck.", "ENDING" },
        { "old", "With --through: without what only newer programs read." },
        { "compare", "Tell what differs between two decks, value by value." },
        { "timeout", "Seconds before a file counts as hanging.", "SECONDS", "60" },
        { "one", "In this very process." } });
    parser.addPositionalArgument("files", "What to read.", "FILE...");
    parser.process(application);
    const QStringList files = parser.positionalArguments();
    if (files.isEmpty())
        parser.showHelp(2);
    if (parser.isSet("compare"))
        return files.size() == 2 ? compare(files[0], files[1]) : 2;
    const QString folder = parser.value("pictures");
    if (!folder.isEmpty())
        QDir().mkpath(folder);
    if (parser.isSet("one")) {
        // "7:200" means seed 7 and 200 edits. A seed without a count gives 0, which means no
        // edits.
        const Task task { folder, parser.value("save"), parser.value("pdf"), std::max(1, parser.value("width").toInt()),
            parser.value("slides").toInt(), parser.value("edit").section(':', 0, 0).toUInt(),
            parser.value("edit").section(':', 1).toInt(), parser.isSet("rewrite"),
            parser.isSet("reread"), parser.value("through"), parser.isSet("old"), parser.isSet("shows") };
        for (const QString &file : files)
            check(file, task);
        return 0;
    }
    // A process for each file: memory is measured for it alone, and a crash ends only that one.
    int failures = 0;
    for (const QString &file : files) {
        QStringList arguments { "--one", "--width", parser.value("width"), "--slides", parser.value("slides"), file };
        if (!folder.isEmpty())
            arguments << "--pictures" << folder;
        // Only options named in these two lists reach the child. A new one for `check` must be
        // added here, with or without a value.
        for (const QString &name : { QStringLiteral("save"), QStringLiteral("pdf"), QStringLiteral("edit"), QStringLiteral("through") }) {
            if (parser.isSet(name))
                arguments << "--" + name << parser.value(name);
        }
        for (const QString &name : { QStringLiteral("rewrite"), QStringLiteral("reread"), QStringLiteral("old"), QStringLiteral("shows") }) {
            if (parser.isSet(name))
                arguments << "--" + name;
        }
        QProcess child;
        // Standard output is collected for the check below, while errors of the child appear at
        // once.
        child.setProcessChannelMode(QProcess::ForwardedErrorChannel);
        child.start(application.applicationFilePath(), arguments);
        const bool ended = child.waitForFinished(parser.value("timeout").toInt() * 1000);
        if (!ended) {
            child.kill();
            // After the kill, waits until the process has really ended, before `child` is
            // destroyed.
            child.waitForFinished();
        }
        const QByteArray line = child.readAllStandardOutput();
        // Whatever a child printed before it hung or crashed is dropped, and the line below takes
        // its place. An error told in the JSON is no failure here and leaves the exit code at 0.
        if (ended && child.exitStatus() == QProcess::NormalExit && !line.isEmpty()) {
            std::fputs(line.constData(), stdout);
            std::fflush(stdout);
            continue;
        }
        ++failures;
        print({ { "file", file }, { "slides", 0 }, { "error", ended ? "crashed" : "hangs" } });
    }
    return failures ? 1 : 0;
}
