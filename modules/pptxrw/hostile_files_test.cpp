// Files made to harm whoever opens them are shown or refused soon, with little memory, and reach nothing outside.
#include "modules/pptxrw/small_file_for_tests.h"

#include "core/api/enums.h"
#include "core/app/dialog/message_box.h"
#include "core/drawing/theme.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/document_properties.h"
#include "core/runtime/file_program.h"
#include "core/runtime/server_for_tests.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "core/text/stranger_font_for_tests.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/insert_slides.h"
#include "vyn/application/presentation/opening/open.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/application/windows/show/slide_show_windows.h"
#include "vyn/automation/macros/macro_store.h"
#include "vyn/automation/shapes/media/web_pictures.h"
#include "vyn/model/design/page_theme.h"
#include "vyn/model/document/animation_keeper.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/object_creator.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/layouts/default_layouts.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/shell/show/show_windows.h"
#include "vyn/shell/window/window_for_tests.h"
#include "vyn/ui/views/notice_bar.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QDesktopServices>
#include <QDir>
#include <QElapsedTimer>
#include <QFont>
#include <QJsonDocument>
#include <QJsonObject>
#include <QMessageBox>
#include <QProcess>
#include <QPushButton>
#include <QRawFont>
#include <QScrollArea>
#include <QScrollBar>
#include <QTemporaryDir>
#include <QThread>

#include <sys/resource.h>
#include <sys/stat.h>

using namespace pptxrw_test;

namespace {

// Limits for one run of the reader in harmAtOnce(). The seconds are processor time, not time on
// the clock, and mostSeconds() stretches them to at most 10 on a busy machine. The megabytes stay
// as they are, since load on a machine doesn't make a process larger.
constexpr int MostSeconds = 5, MostMegabytes = 512;

// Adds the time spent in the process's own code to the time the system worked for it: 2 s and
// 250000 µs give 2.25. For RUSAGE_CHILDREN the system counts a child only once it has ended and
// was waited for, so read it after that. RUSAGE_THREAD counts the calling thread alone, and work
// handed to other threads doesn't show.
double secondsOf(int who)
{
    rusage used {};
    ::getrusage(who, &used);
    return double(used.ru_utime.tv_sec + used.ru_stime.tv_sec) + double(used.ru_utime.tv_usec + used.ru_stime.tv_usec) / 1e6;
}

/// More on a busy machine, where neighbours take caches and speed from a processor.
double mostSeconds()
{
    QFile file(QStringLiteral("/proc/loadavg")); // of the last minute, and how many work right now: "9.55 8.07 5.12 13/456 8211"
    // Where the file can't be read the list is empty, value() gives empty words, both numbers
    // become 0, and the limit stays at its lowest.
    const QByteArrayList words = file.open(QFile::ReadOnly) ? file.readAll().split(' ') : QByteArrayList();
    // The average lags behind when neighbours have just started, so the number of tasks that run
    // right now counts too: "9.55" and "13/456" give 13.
    const double load = std::max(words.value(0).toDouble(), words.value(3).split('/').first().toDouble());
    // On 8 processors a load of 13 gives 13 / 8 = 1.625, thus 8.125 s. A load below the number of
    // processors would make the limit smaller than MostSeconds, and a very high one would let real
    // trouble pass, so the factor stays between 1 and 2.
    return MostSeconds * qBound(1.0, load / QThread::idealThreadCount(), 2.0);
}

/// Empty when all went well. Events go on meanwhile, for a server that should hear nothing.
std::string harmAtOnce(const QString &path)
{
    // The deck is read in a process of its own: a crash ends only that one, and its time and
    // memory can be told apart from those of the tests. The folder for the pictures goes away with
    // this object.
    const QTemporaryDir pictures;
    // Taken before the start, as the sum holds all children that ended so far, also those of
    // earlier cases.
    const double before = secondsOf(RUSAGE_CHILDREN);
    QProcess reader;
    // The 60 s given here are fewer than the 90 s of the loop below, which leaves time for a
    // report such as "hangs" to arrive before the test itself gives up.
    reader.start(QCoreApplication::applicationDirPath() + QStringLiteral("/deckcheck"),
        { QStringLiteral("--timeout"), QStringLiteral("60"), QStringLiteral("--pictures"), pictures.path(), path });
    // Waits in steps of 50 ms and handles events between them. A ServerForTests lives in this very
    // process, and without these events it couldn't notice that somebody calls, so a test that
    // expects silence would prove nothing.
    QElapsedTimer time;
    for (time.start(); reader.state() != QProcess::NotRunning && time.elapsed() < 90000; reader.waitForFinished(50)) // false once events told of the end
        QCoreApplication::processEvents();
    // What isn't a JSON object, for example the output of a reader that broke off in the middle,
    // becomes an empty object here and counts as a bad end below.
    const QJsonObject said = QJsonDocument::fromJson(reader.readAllStandardOutput()).object();
    const QString error = said.value(QLatin1String("error")).toString();
    // The difference belongs to this reader alone as long as nobody else ends a child process
    // meanwhile. If the reader still runs, its time is missing from the sum, which is why its
    // state is looked at before the numbers are.
    const double seconds = secondsOf(RUSAGE_CHILDREN) - before, memory = said.value(QLatin1String("peak_mb")).toDouble();
    // An error other than these two is no harm: a deck may be refused, if only that happens soon
    // and with little memory. A reader that still runs after 90 s is killed when its QProcess goes
    // out of scope at the return.
    if (reader.state() != QProcess::NotRunning || error == QLatin1String("crashed") || error == QLatin1String("hangs") || said.isEmpty())
        return "it ended: " + error.toStdString();
    // harm() finds " MB" in this text to know that a limit was passed, rather than that the reader
    // ended badly. Whoever changes the words has to change them there as well.
    return seconds > mostSeconds() || memory > MostMegabytes ? std::to_string(seconds) + " s, " + std::to_string(memory) + " MB" : std::string();
}

/// Neighbours on other machines of the same host slow a processor down for moments, and nothing here tells of them.
std::string harm(const QString &path)
{
    // Measures up to three times and is content with one good run. Only a passed limit is measured
    // again; a crash or a hang is told at once, as a slow neighbour is no excuse for it.
    std::string told = harmAtOnce(path);
    // The counter goes 2, 1, 0, so the first run is followed by two more at most, and the result
    // of the last one counts.
    for (int more = 2; more && told.find(" MB") != std::string::npos; --more)
        told = harmAtOnce(path);
    return told;
}

/// What else a deck may hold: more markup in the presentation and in the layout, and a part that one way leads to.
struct Around {
    // The first two are put into the markup as they are. The third is the content of ppt/part.xml,
    // and that part is written only if this isn't empty. A way without a part leads to nothing,
    // which canBeSavedWithoutASlideThatTheyLack makes use of.
    QString presentation {}, layout {}, part {};
    const char *way = nullptr; ///< from the presentation, as rId3
    // From the package itself instead of the presentation, as document properties are found. It
    // leads to the same ppt/part.xml as the other way, and both may be set.
    const char *wayOfFile = nullptr;
    // More than one gives rId3, rId4 and so on, all to the one part. "one font" sets 100 to see
    // whether the same bytes are kept a hundred times.
    int ways = 1; ///< of the presentation
    // Belongs to the master. If empty, the master has no way to a theme at all.
    QString theme {};
    // Each becomes a part and a way of its own, numbered after the ways above. They are stored as
    // given, without any markup around them.
    QVector<QByteArray> fonts {};
};

/// One slide with these shapes.
QByteArray deck(const QString &shapes, const QString &slides = QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>"), const QString &more = {},
    const SmallFile::Ways &ways = {}, const QString &drawing = {}, const Around &around = {})
{
    SmallFile file;
    // The order makes the numbers: the master is rId1 and the slide is rId2, as the markup below
    // and the callers' lists of slides write it out. New ways go behind these two, or the ids lead
    // elsewhere.
    SmallFile::Ways ofFile { { "officeDocument", "ppt/main.xml" } }, ofPresentation { { "slideMaster", "ppt/master.xml" }, { "slide", "ppt/s1.xml" } };
    if (around.wayOfFile)
        ofFile.emplace_back(around.wayOfFile, "ppt/part.xml");
    for (int i = 0; around.way && i < around.ways; ++i)
        ofPresentation.emplace_back(around.way, "ppt/part.xml");
    // Font parts are named by their index, so two of the same content are still two parts.
    for (int i = 0; i < around.fonts.size(); ++i) {
        const QString part = QStringLiteral("ppt/font%1.fntdata").arg(i);
        ofPresentation.emplace_back("font", part);
        file.addPlain(part, around.fonts[i]);
    }
    // Added only with content, whereas the ways to it were set above in either case.
    if (!around.part.isEmpty())
        file.add("ppt/part.xml", "part", around.part);
    file.add({}, "", "<p:x/>", ofFile);
    file.add("ppt/main.xml", "presentation.main",
        "<p:presentation><p:sldMasterIdLst><p:sldMasterId id=\"2147483648\" r:id=\"rId1\"/></p:sldMasterIdLst><p:sldIdLst>" + slides
            + "</p:sldIdLst><p:sldSz cx=\"9144000\" cy=\"6858000\"/><p:notesSz cx=\"6858000\" cy=\"9144000\"/>" + around.presentation + "</p:presentation>",
        ofPresentation);
    // The layout comes first, as the master's markup names it rId1. The theme is appended behind
    // it and takes rId2.
    SmallFile::Ways ofMaster { { "slideLayout", "ppt/layout.xml" } };
    if (!around.theme.isEmpty()) {
        ofMaster.emplace_back("theme", "ppt/theme.xml");
        file.add("ppt/theme.xml", "theme", around.theme);
    }
    file.add("ppt/master.xml", "slideMaster", page("sldMaster", {}, "<p:sldLayoutIdLst><p:sldLayoutId id=\"2147483649\" r:id=\"rId1\"/></p:sldLayoutIdLst>"), ofMaster);
    file.add("ppt/layout.xml", "slideLayout", page("sldLayout", around.layout), { { "slideMaster", "ppt/master.xml" } });
    // The layout takes rId1 of the slide, so the first of the caller's own ways is rId2, the
    // second rId3. The cases below count on these numbers in their markup.
    SmallFile::Ways all { { "slideLayout", "ppt/layout.xml" } };
    all.insert(all.end(), ways.begin(), ways.end());
    file.add("ppt/s1.xml", "slide", page("sld", shapes, more), all);
    // The name says SVG, but the content is whatever the caller gives: a list of tags and the
    // drawing of a diagram travel under it as well.
    if (!drawing.isEmpty())
        file.add("ppt/drawing.svg", "", drawing);
    return file.bytes();
}

// The height is text, so that a case can write "1e308". Several callers replace pieces of this
// markup, such as <a:prstGeom prst="rect"/>, <a:bodyPr/>, <p:txBody> or the width 4000000. If
// these are written differently here, the replacements find nothing, and the cases go on passing
// without testing what they are named for.
QString shape(const QString &look, const QString &text = {}, const char *height = "2000000")
{
    // The text lands inside one paragraph. Callers who end theirs with </a:p><a:p> close it and
    // open the next, so n repeated lines make n + 1 paragraphs, the last one empty. All arguments
    // go into one call of arg(), which leaves a %1 inside them alone.
    return QStringLiteral("<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"x\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"100000\" y=\"100000\"/>"
                          "<a:ext cx=\"4000000\" cy=\"%1\"/></a:xfrm><a:prstGeom prst=\"rect\"/>%2</p:spPr><p:txBody><a:bodyPr/><a:p>%3</a:p></p:txBody></p:sp>")
        .arg(QLatin1String(height), look, text);
}

/// Each by a click, all of one number and one shape.
QString manyEffects(int count)
{
    // The effects hang in the main sequence, as a show expects them. Their target is shape 2, the
    // number that shape() gives, so one shape on the slide is enough for any count.
    QString effects = QStringLiteral("<p:timing><p:tnLst><p:par><p:cTn id=\"1\" nodeType=\"tmRoot\"><p:childTnLst><p:seq><p:cTn id=\"2\" nodeType=\"mainSeq\"><p:childTnLst>");
    // The outer node waits for "indefinite", which means for a click, so count effects need as
    // many clicks. Inside is the usual nesting of an entrance that makes the shape visible. All
    // nodes share the number 3 on purpose: whatever looks nodes up by number finds the same one
    // again and again.
    effects += QStringLiteral("<p:par><p:cTn id=\"3\" fill=\"hold\"><p:stCondLst><p:cond delay=\"indefinite\"/></p:stCondLst><p:childTnLst><p:par><p:cTn id=\"3\" fill=\"hold\">"
                              "<p:childTnLst><p:par><p:cTn id=\"3\" presetID=\"1\" presetClass=\"entr\" presetSubtype=\"0\" fill=\"hold\" nodeType=\"clickEffect\">"
                              "<p:stCondLst><p:cond delay=\"0\"/></p:stCondLst><p:childTnLst><p:set><p:cBhvr><p:cTn id=\"3\" dur=\"1\" fill=\"hold\"/><p:tgtEl><p:spTgt spid=\"2\"/>"
                              "</p:tgtEl><p:attrNameLst><p:attrName>style.visibility</p:attrName></p:attrNameLst></p:cBhvr><p:to><p:strVal val=\"visible\"/></p:to></p:set>"
                              "</p:childTnLst></p:cTn></p:par></p:childTnLst></p:cTn></p:par></p:childTnLst></p:cTn></p:par>")
                   .repeated(count)
        + QStringLiteral("</p:childTnLst></p:cTn></p:seq></p:childTnLst></p:cTn></p:par></p:tnLst></p:timing>");
    return effects;
}

}

TEST(HostileFiles, costLittle)
{
    // Each text below is a building block that is small when packed and costs much when taken
    // literally. The gradient runs in a circle and is used for the shape whose height is 1e308.
    const QString gradient = QStringLiteral("<a:gradFill><a:gsLst><a:gs pos=\"0\"><a:srgbClr val=\"FF0000\"/></a:gs><a:gs pos=\"100000\"><a:srgbClr val=\"0000FF\"/></a:gs>"
                                            "</a:gsLst><a:path path=\"circle\"/></a:gradFill>");
    const QString slide = QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>"), picture = QStringLiteral("<a:blipFill><a:blip r:embed=\"rId2\"/><a:stretch/></a:blipFill>");
    // A path of 29999 lines that jump across the whole field. Point i lies at i * 7919 % 9973 and
    // i * 6857 % 9973: the first is (7919, 6857), the second (5865, 3741). As 9973 is a prime the
    // points repeat only after 9973 steps, so nearly every line crosses a great many others.
    QString scribble = QStringLiteral("<a:custGeom><a:pathLst><a:path w=\"9973\" h=\"9973\"><a:moveTo><a:pt x=\"0\" y=\"0\"/></a:moveTo>");
    for (int i = 1; i < 30000; ++i)
        scribble += QStringLiteral("<a:lnTo><a:pt x=\"%1\" y=\"%2\"/></a:lnTo>").arg(i * 7919 % 9973).arg(i * 6857 % 9973);
    scribble += QStringLiteral("</a:path></a:pathLst></a:custGeom>");
    // Camera, depth and bevel together ask for a body in space. Used with the scribble, each of
    // its lines would become a wall with an edge.
    const QString deep = QStringLiteral("<a:solidFill><a:srgbClr val=\"FF0000\"/></a:solidFill><a:scene3d><a:camera prst=\"perspectiveRelaxed\"/>"
                                        "<a:lightRig rig=\"threePt\" dir=\"t\"/></a:scene3d><a:sp3d extrusionH=\"1000000\"><a:bevelT/></a:sp3d>");
    // 20000 rectangles below the given rules. With 300000 rules that is 6 billion pairs to compare
    // if each rule is tried on each part. For "a~rect" there is no <a> at all, so a search among
    // the elements before each rectangle finds no early end: about 200 million steps.
    const auto styled = [](const QString &rules) {
        return "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"9\" height=\"9\"><style>" + rules + "</style>" + QStringLiteral("<rect width=\"1\" height=\"1\"/>").repeated(20000) + "</svg>";
    };
    // A zigzag from the bottom to the top of the picture and back, as i % 2 * 100 gives 0, 100, 0,
    // 100. The tag stays open here and is closed where the line is repeated.
    QString lines = QStringLiteral("<path d=\"M0 0");
    for (int i = 0; i < 100; ++i)
        lines += QStringLiteral("L%1 %2").arg(i).arg(i % 2 * 100);
    lines = "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"100\" height=\"100\">" + QString(lines + "\"/>").repeated(300) + "</svg>";
    // A font shorthand of 100000 pieces that never comes to a family name, for parsers that start
    // over at each slash.
    const QString font = "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"9\" height=\"9\"><text style=\"font:" + QStringLiteral("1a/").repeated(100000) + "\">x</text></svg>";
    // Shows nothing, but names a list of tags by rId2. Thousands of these shapes name the same
    // part, so reading or keeping it for each shape would multiply its 23 million characters.
    const QString tagged = QStringLiteral("<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"x\"/><p:cNvSpPr/><p:nvPr><p:custDataLst><p:tags r:id=\"rId2\"/></p:custDataLst></p:nvPr></p:nvSpPr><p:spPr/></p:sp>");
    // The tile holds 40000 lines and is 7 units wide, so a rectangle of 900 takes about 129 × 129
    // = 16641 tiles, and there are 5000 rectangles. It has to be drawn once and used again, and
    // even the filling has to end somewhere.
    const QString pattern = "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"900\" height=\"900\"><pattern id=\"p\" width=\"7\" height=\"7\" patternUnits=\"userSpaceOnUse\"><path d=\"M0 0"
        + QStringLiteral("L5 9L8 2").repeated(20000) + "\"/></pattern>" + QStringLiteral("<rect fill=\"url(#p)\" width=\"900\" height=\"900\"/>").repeated(5000) + "</svg>";
    const auto drawn = [](const QString &content) { return "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"900\" height=\"900\">" + content + "</svg>"; };
    // 100000 lines across the whole picture, written once. With the 1000 uses below, a short text
    // asks for 100 million lines.
    const QString zigzag = "<path id=\"a\" d=\"M0 0" + QStringLiteral("L5 900L800 2").repeated(50000) + "\"/>";
    const QString used = "<defs>" + zigzag + "</defs>" + QStringLiteral("<use href=\"#a\"/>").repeated(1000);
    // Here the tile is costly by the number of its parts, not by one long path: 20000 circles for
    // 3000 rectangles are 60 million circles, even if each rectangle draws the tile only once.
    const QString busyPattern = "<pattern id=\"p\" width=\"9\" height=\"9\" patternUnits=\"userSpaceOnUse\">" + QStringLiteral("<circle r=\"3\"/>").repeated(20000) + "</pattern>"
        + QStringLiteral("<rect fill=\"url(#p)\" width=\"900\" height=\"900\"/>").repeated(3000);
    // Twenty stops that align at a decimal sign. For these the text behind a tab must be measured
    // up to its sign before the place of the tab is known.
    QString decimal = QStringLiteral("<a:pPr><a:tabLst>");
    for (int i = 0; i < 20; ++i)
        decimal += QStringLiteral("<a:tab pos=\"%1\" algn=\"dec\"/>").arg(i * 100000);
    decimal += QLatin1String("</a:tabLst></a:pPr>");
    // The innermost group holds 500 shapes, and each turn of the loop wraps the whole and adds one
    // more.
    QString nested = shape({}).repeated(500);
    // Each group throws a blurred shadow of everything inside it. Painting the content once for
    // the shadow and once for itself doubles the work on each level, so 40 levels would paint the
    // innermost shapes 2^40 times. Inner and outer frames are equal, so nothing shrinks on the way
    // in.
    for (int i = 0; i < 40; ++i) {
        nested = "<p:grpSp><p:nvGrpSpPr><p:cNvPr id=\"3\" name=\"g\"/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr><a:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"9000000\" cy=\"6000000\"/>"
                 "<a:chOff x=\"0\" y=\"0\"/><a:chExt cx=\"9000000\" cy=\"6000000\"/></a:xfrm><a:effectLst><a:outerShdw blurRad=\"300000\" dist=\"100000\"><a:srgbClr val=\"0000FF\"/></a:outerShdw></a:effectLst></p:grpSpPr>"
            + nested + shape({}) + "</p:grpSp>";
    }
    // Every text names a family of its own, F0 to F49999, so a font that was looked up once
    // doesn't help with the next.
    QString labels;
    for (int i = 0; i < 50000; ++i)
        labels += QStringLiteral("<text dx=\"1\" font-family=\"F%1\">ab</text>").arg(i);
    // A dash of 0.1 is followed by a gap of the same length, so 100 units of outline make 500
    // dashes, far finer than a pixel. The letters are 200 high and there are 5000 such texts.
    const QString dashes = QStringLiteral("<text y=\"400\" font-size=\"200\" stroke=\"red\" stroke-dasharray=\"0.1\">W&amp;g</text>").repeated(5000);
    // The name only tells which case failed. All decks are built here, before the first is tried,
    // and stay in the memory of the test; that of the reader is measured apart.
    const struct { const char *name; QByteArray bytes; } cases[] = {
        { "a font for each of many texts", deck(shape(picture), slide, {}, { { "image", "ppt/drawing.svg" } }, drawn(labels)) },
        { "more dashes than anybody sees", deck(shape(picture), slide, {}, { { "image", "ppt/drawing.svg" } }, drawn(dashes)) },
        { "hundred thousands of shapes", deck(QStringLiteral("<p:sp/>").repeated(600000)) },
        { "a scribble with depth", deck(shape(deep).replace("<a:prstGeom prst=\"rect\"/>", scribble)) },
        { "smileys by the thousand", deck(shape({}, "<a:r><a:t>" + QStringLiteral("\U0001F468").repeated(50000) + "</a:t></a:r>")) },
        { "a letter with many accents", deck(shape({}, "<a:r><a:t>a" + QString(200000, QChar(0x301)) + "</a:t></a:r>")) },
        { "style rules for many parts", deck(shape(picture), slide, {}, { { "image", "ppt/drawing.svg" } }, styled(QStringLiteral("*{fill:red}").repeated(300000))) },
        { "a style rule with many names", deck(shape(picture), slide, {}, { { "image", "ppt/drawing.svg" } }, styled(QStringLiteral(".a,").repeated(100000) + ".a{fill:red}")) },
        { "a style rule for what stands beside something", deck(shape(picture), slide, {}, { { "image", "ppt/drawing.svg" } }, styled("a~rect{fill:red}")) },
        { "long lines by the thousand", deck(shape(picture), slide, {}, { { "image", "ppt/drawing.svg" } }, lines) },
        { "one pattern for thousands of parts", deck(shape(picture), slide, {}, { { "image", "ppt/drawing.svg" } }, pattern) },
        { "one long line that is used a thousand times", deck(shape(picture), slide, {}, { { "image", "ppt/drawing.svg" } }, drawn(used)) },
        { "one pattern of thousands of parts for thousands of others", deck(shape(picture), slide, {}, { { "image", "ppt/drawing.svg" } }, drawn(busyPattern)) },
        { "a word without end in a narrow shape", deck(shape({}, "<a:r><a:t>" + QString(1200000, 'a') + "</a:t></a:r>").replace("4000000", "90000")) },
        { "letters that stand one below the other", deck(shape({}, QStringLiteral("<a:r><a:t>Thirty letters, each a line</a:t></a:r></a:p><a:p>").repeated(20000)).replace("<a:bodyPr/>", "<a:bodyPr vert=\"wordArtVert\"/>")) },
        { "tabs at decimal signs", deck(shape({}, (decimal + "<a:r><a:t>" + QStringLiteral("a\tb\tc").repeated(20) + "</a:t></a:r></a:p><a:p>").repeated(1000))) },
        { "groups with shadows in groups with shadows", deck(nested) },
        { "large tags for thousands of shapes, by the name of a drawing", deck(tagged.repeated(8000), slide, {}, { { "tags", "ppt/drawing.svg" } }, "<tagLst><!--" + QString(23000000, ' ') + "--></tagLst>") },
        { "a font without end", deck(shape(picture), slide, {}, { { "image", "ppt/drawing.svg" } }, font) },
        { "a shape without end", deck(shape(gradient, {}, "1e308")) },
        { "one slide many times", deck(shape({}), QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>").repeated(50000)) },
        { "many effects of one number", deck(shape({}), QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>"), manyEffects(3000)) },
        { "many formats in a line", deck(shape({}, QStringLiteral("<a:r><a:rPr b=\"1\"/><a:t>w</a:t></a:r><a:r><a:t>x</a:t></a:r>").repeated(50000))) },
    };
    const QTemporaryDir folder;
    // All cases use one file name in turn, and each overwrites the one before it.
    for (const auto &c : cases) {
        const QString path = folder.filePath(QStringLiteral("deck.pptx"));
        QFile file(path);
        // Must be complete: a deck that was cut off would be refused quickly, and the case would
        // pass without having tested anything.
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(c.bytes) == c.bytes.size());
        // Closed before the reader starts, since bytes that still wait in a buffer here can't be
        // seen by another process.
        file.close();
        // An expectation, not an assertion, so that one bad deck doesn't hide what the others do.
        EXPECT_EQ("", harm(path)) << c.name;
    }
}

// One shape each, whose numbers take painters out of their time and memory.
TEST(HostileFiles, mayNameNumbersWithoutEnd)
{
    // Few elements this time. The cost comes from single values, so limits on the number of things
    // don't help here.
    const QString slide = QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>"), red = QStringLiteral("<a:solidFill><a:srgbClr val=\"FF0000\"/></a:solidFill>");
    // One control point lies at 3e38, just below the largest number a float can hold. Dashes of
    // one unit along such a curve would be more than anyone can count, and further arithmetic with
    // it easily becomes infinite.
    const QString curve = QStringLiteral("<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"900\" height=\"900\"><path d=\"M0 0C10 250 3e38 1 199 296\" stroke=\"red\" stroke-dasharray=\"1\"/></svg>");
    // The first case changes the width 4000000 to 0, so the shape is an upright line. Its pen of
    // 21600000 is more than twice as wide as the slide with its 9144000. The second joins a huge
    // bevel to a height of 1e30.
    const struct { const char *name; QByteArray bytes; } cases[] = {
        { "a dashed line wider than its slide", deck(shape("<a:ln w=\"21600000\" cmpd=\"dbl\">" + red + "<a:prstDash val=\"dash\"/></a:ln>").replace("4000000", "0")) },
        { "a raised edge of a tower", deck(shape(red + "<a:sp3d><a:bevelT w=\"99999999999999\" h=\"2956067\"/></a:sp3d>", {}, "1e30")) },
        { "a dashed curve through the sky", deck(shape(QStringLiteral("<a:blipFill><a:blip r:embed=\"rId2\"/><a:stretch/></a:blipFill>")), slide, {}, { { "image", "ppt/drawing.svg" } }, curve) },
    };
    const QTemporaryDir folder;
    for (const auto &c : cases) {
        QFile file(folder.filePath(QStringLiteral("deck.pptx")));
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(c.bytes) == c.bytes.size());
        file.close();
        EXPECT_EQ("", harm(file.fileName())) << c.name;
    }
}

TEST(HostileFiles, ofPlainTextFillNoMemory)
{
    const QTemporaryDir folder;
    QFile file(folder.filePath(QStringLiteral("list.txt")));
    // 480000 lines of 15 bytes, about 7 MB of text. The limit of 512 MB leaves some 1.1 kB for
    // each of them, with everything counted, so a costly object for each line would show here.
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write("Title\n" + QByteArray("\tpoint one two\n").repeated(480000)) > 0);
    file.close();
    EXPECT_EQ("", harm(file.fileName()));
}

TEST(HostileFiles, ofWordsHaveListsWithoutEnd)
{
    // Ends with the ">" of the start tag, so it has to follow directly after the name of the
    // element.
    const QString space = QStringLiteral(" xmlns:w=\"http://schemas.openxmlformats.org/wordprocessingml/2006/main\">");
    // Both arguments go into one call of arg(). The sign itself contains %1 and %2, which Word
    // reads as the numbers of the levels, and a second arg() in a chain would replace them.
    const auto level = [](int number, const QString &sign) { return QStringLiteral("<w:lvl w:ilvl=\"%1\"><w:numFmt w:val=\"upperRoman\"/><w:lvlText w:val=\"%2\"/></w:lvl>").arg(QString::number(number), sign); };
    const auto point = [](int list) { return QStringLiteral("<w:p><w:pPr><w:numPr><w:numId w:val=\"%1\"/></w:numPr></w:pPr><w:r><w:t>a</w:t></w:r></w:p>").arg(list); };
    // If every list got a copy of all levels, that would be 5000 × 8000 = 40 million levels.
    constexpr int Levels = 5000, Lists = 8000;
    QString levels, lists, points;
    for (int i = 0; i < Levels; ++i)
        levels += level(i, QStringLiteral("%1.%2"));
    // List numbers begin with 1, as 0 means no list in a document of Word. All lists share the
    // abstract one but override its first level, so none is quite equal to what it came from, and
    // each has one paragraph that uses it.
    for (int i = 1; i <= Lists; ++i) {
        lists += QStringLiteral("<w:num w:numId=\"%1\"><w:abstractNumId w:val=\"1\"/><w:lvlOverride w:ilvl=\"0\">%2</w:lvlOverride></w:num>").arg(QString::number(i), level(0, QStringLiteral("%1-%1")));
        points += point(i);
    }
    // In the first case the sign repeats its number 3000 times, in Roman numerals: paragraph 888
    // is DCCCLXXXVIII, 12 letters, so its label alone would have 36000. With 30000 such paragraphs
    // the labels would be far larger than the text.
    const struct { const char *name; QString levels, lists, points; } cases[] = {
        { "a number that is said thousands of times", level(0, QStringLiteral("%1").repeated(3000)), "<w:num w:numId=\"1\"><w:abstractNumId w:val=\"1\"/></w:num>", point(1).repeated(30000) },
        { "thousands of lists with thousands of levels", levels, lists, points },
    };
    const QTemporaryDir folder;
    for (const auto &c : cases) {
        QFile file(folder.filePath(QStringLiteral("text.docx")));
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        opc::PackageWriter writer(&file);
        // Holds the abstract list 1, to which every w:num of both cases refers, and then the lists
        // themselves.
        writer.add("word/numbering.xml", "text/xml", ("<w:numbering" + space + "<w:abstractNum w:abstractNumId=\"1\">" + c.levels + "</w:abstractNum>" + c.lists + "</w:numbering>").toUtf8());
        // A heading comes before the points, so that they have a title to belong to. The points
        // all have the same text, and only their lists differ.
        writer.add("word/document.xml", "text/xml", ("<w:document" + space + "<w:body><w:p><w:pPr><w:outlineLvl w:val=\"0\"/></w:pPr><w:r><w:t>Title</w:t></w:r></w:p>" + c.points + "</w:body></w:document>").toUtf8());
        // The package is complete only after finish(), so this has to come before the file is
        // closed and read.
        ASSERT_TRUE(writer.finish());
        file.close();
        EXPECT_EQ("", harm(file.fileName())) << c.name;
    }
}

// Small files, as equal markup packs well. What compares each new thing with all before it stands still.
TEST(HostileFiles, mayRepeatWhatTheyLike)
{
    /// With the number of each in the place of #.
    const auto each = [](int count, const char *markup) {
        // Counts from 1 and replaces every # in the markup, so it can't hold one for another
        // purpose. "#0" gives 10, 20, 30: as shape numbers these keep clear of 2 and 9999, and as
        // font sizes they are hundredths of a point.
        QString all;
        for (int i = 1; i <= count; ++i)
            all += QString::fromLatin1(markup).replace(QLatin1Char('#'), QString::number(i));
        return all;
    };
    const auto text = [](const QString &runs) { return shape({}, runs); };
    // How often a thing is repeated. A comparison of each with all before it takes about 5 billion
    // steps for 100000 things, 200 million for 20000 and 32 million for 8000.
    constexpr int Many = 100000, Some = 20000, Few = 8000;
    SmallFile::Ways links;
    for (int i = 0; i < Some; ++i)
        links.emplace_back("hyperlink", QStringLiteral("http://a/%1").arg(i));
    // Stands on the slide and on the layout alike, with the same numbers. Each of the 8000 on the
    // slide looks for its partner on the layout, which is 64 million comparisons if the layout is
    // searched from its beginning every time.
    const char *placeholder = "<p:sp><p:nvSpPr><p:cNvPr id=\"#\" name=\"x\"/><p:cNvSpPr/><p:nvPr><p:ph type=\"body\" idx=\"#\"/></p:nvPr></p:nvSpPr><p:spPr/>"
                              "<p:txBody><a:bodyPr/><a:p><a:r><a:t>x</a:t></a:r></a:p></p:txBody></p:sp>";
    // The second text wraps shapes in a choice for programs that know the namespace a14, with no
    // fallback beside it. The third is a group numbered 9999, the number that the remark below
    // names.
    const QString linked = text(each(Some, "<a:r><a:rPr><a:hlinkClick r:id=\"rId#\"/></a:rPr><a:t>x</a:t></a:r>")),
        newer = "<mc:AlternateContent xmlns:mc=\"http://schemas.openxmlformats.org/markup-compatibility/2006\"><mc:Choice xmlns:a14=\"http://schemas.microsoft.com/office/drawing/2010/main\" Requires=\"a14\">%1</mc:Choice></mc:AlternateContent>",
        group = "<p:grpSp><p:nvGrpSpPr><p:cNvPr id=\"9999\" name=\"g\"/><p:cNvGrpSpPr/><p:nvPr/></p:nvGrpSpPr><p:grpSpPr/>%1</p:grpSp>";
    // Names and numbers differ in each property, so none can be dropped as a repetition.
    const QString properties = "<Properties xmlns=\"http://schemas.openxmlformats.org/officeDocument/2006/custom-properties\" "
                               "xmlns:vt=\"http://schemas.openxmlformats.org/officeDocument/2006/docPropsVTypes\">"
        + each(Many, "<property fmtid=\"{D5CDD505-2E9C-101B-9397-08002B2CF9AE}\" pid=\"#\" name=\"n#\"><vt:lpwstr>v</vt:lpwstr></property>") + "</Properties>";
    QVector<QByteArray> largeFonts;
    // Without a font at hand the loop ends at once, and the case runs with a deck that has no
    // fonts. Otherwise there are 30 fonts with 20 MB of zeros each, 600 MB in all and thus above
    // the memory limit if they are held together. The zeros pack to nearly nothing.
    for (int i = 0; i < 30 && !strangerFont().isEmpty(); ++i) {
        constexpr int Size = 20000000;
        // The new name is as long as the one it replaces, so no table moves and all offsets in the
        // font stay right. Different names keep the fonts from being taken for one.
        QByteArray font = strangerFont().replace("Qarlito", "Qarlit" + QByteArray(1, char('A' + i))) + QByteArray(Size, 0);
        // A font file begins with 12 bytes, followed by a directory of 16 bytes for each table:
        // name, checksum, offset, length. The search begins behind those 12 and expects the font
        // to have this table.
        const int entry = font.indexOf("GDEF", 12);
        // Points the directory at the appended zeros: the offset is the size the font had before,
        // the length is all that was added. Both are written with the highest byte first, as font
        // files have it. Without this the zeros would belong to no table, and a reader could
        // simply pass over them.
        qToBigEndian<quint32>(quint32(font.size() - Size), font.data() + entry + 8);
        qToBigEndian<quint32>(quint32(Size), font.data() + entry + 12);
        largeFonts.append(font);
    }
    // Holds only what differs between the decks. Each deck itself is put together in the loop, so
    // just one of them is in memory at a time. The numbers follow deck(): ways of the slide begin
    // at rId2, the one of the presentation is rId3.
    const struct { const char *name; QString shapes; SmallFile::Ways ways; Around around; } cases[] = {
        { "tags", {}, {}, { "<p:custDataLst><p:tags r:id=\"rId3\"/></p:custDataLst>", {}, "<p:tagLst>" + each(Many, "<p:tag name=\"N#\" val=\"v\"/>") + "</p:tagLst>", "tags" } },
        { "properties", {}, {}, { {}, {}, properties, nullptr, "custom-properties" } },
        { "shows", {}, {}, { "<p:custShowLst>" + each(Many, "<p:custShow name=\"s#\" id=\"#\"><p:sldLst/></p:custShow>") + "</p:custShowLst>" } },
        { "extensions", {}, {}, { "<p:extLst>" + each(Many, "<p:ext uri=\"{#}\"><a:x/></p:ext>") + "</p:extLst>" } },
        { "links", linked, links, {} },
        { "links that newer programs show otherwise", newer.arg(QString(linked).replace("<a:t>x", "<a:t>" + QString(300, 'x'))), links, {} },
        { "remarks about shapes beside a group", shape({}) + group.arg(each(Few, "<p:sp><p:nvSpPr><p:cNvPr id=\"#0\" name=\"x\"/><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr/></p:sp>")),
            { { "http://schemas.microsoft.com/office/2018/10/relationships/comments", "ppt/part.xml" } },
            { {}, {}, "<cmLst><cm><deMkLst><grpSpMk id=\"9999\"/>" + QStringLiteral("<spMk id=\"2\"/>").repeated(Many) + "</deMkLst></cm></cmLst>" } },
        { "one long address", QStringLiteral("<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"x\"><a:hlinkClick r:id=\"rId2\"/></p:cNvPr><p:cNvSpPr/><p:nvPr/></p:nvSpPr><p:spPr/></p:sp>").repeated(Few),
            { { "hyperlink", "http://a/" + QString(1000000, 'x') } }, {} },
        { "one list of tags", QStringLiteral("<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"x\"/><p:cNvSpPr/><p:nvPr><p:custDataLst><p:tags r:id=\"rId2\"/></p:custDataLst></p:nvPr></p:nvSpPr><p:spPr/></p:sp>").repeated(Few),
            { { "tags", "ppt/part.xml" } }, { {}, {}, "<p:tagLst><p:tag name=\"N\" val=\"" + QString(1000000, 'x') + "\"/></p:tagLst>" } },
        { "one font", {}, {}, { {}, {}, QString(23000000, ' '), "font", nullptr, 100 } },
        { "fonts with large tables", {}, {}, { {}, {}, {}, nullptr, nullptr, 1, {}, largeFonts } },
        { "fonts", each(Some, "<p:sp><p:txBody><a:bodyPr/><a:p><a:r><a:rPr><a:latin typeface=\"F#\"/></a:rPr></a:r></a:p></p:txBody></p:sp>"), {}, {} },
        { "sizes", text(each(Few, "<a:r><a:rPr sz=\"#0\"/><a:t>x</a:t></a:r>")), {}, {} },
        { "tabs", text("<a:r><a:t>x" + QString(3000, QLatin1Char('\t')) + "</a:t></a:r>"), {}, {} },
        { "placeholders", each(Few, placeholder), {}, { {}, each(Few, placeholder) } },
        { "changes of a colour", shape({}).replace("<p:txBody>", "<p:style><a:lnRef idx=\"0\"/><a:fillRef idx=\"1\"><a:schemeClr val=\"accent1\"/></a:fillRef><a:effectRef idx=\"0\"/><a:fontRef idx=\"minor\"/></p:style><p:txBody>").repeated(3000), {},
            { {}, {}, {}, nullptr, nullptr, 1,
                "<a:theme><a:themeElements><a:clrScheme><a:accent1><a:srgbClr val=\"FF0000\">" + QStringLiteral("<a:lumMod val=\"99000\"/>").repeated(Many)
                    + "</a:srgbClr></a:accent1></a:clrScheme><a:fmtScheme><a:fillStyleLst><a:solidFill><a:schemeClr val=\"phClr\"/></a:solidFill></a:fillStyleLst></a:fmtScheme></a:themeElements></a:theme>" } },
    };
    const QTemporaryDir folder;
    for (const auto &c : cases) {
        const QString path = folder.filePath(QStringLiteral("deck.pptx"));
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        // No drawing is given, so a case that needs another part puts it into ppt/part.xml by way
        // of its Around.
        file.write(deck(c.shapes, QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>"), {}, c.ways, {}, c.around));
        file.close();
        EXPECT_EQ("", harm(path)) << c.name;
    }
}

// Who makes all texts of a slide bold waits for nothing.
TEST(HostileFiles, mayMoveWhatTheyLike)
{
    constexpr unsigned Many = 5000;
    TestPresentation presentation;
    // All 5000 effects belong to shape 2, the only one on the slide.
    ASSERT_EQ(S_OK, readBytes(presentation, deck(shape({}), QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>"), manyEffects(Many))));
    // Starts after the reading, as only the questions are measured. They are asked on this thread,
    // so its own time is the right one to look at.
    const double before = secondsOf(RUSAGE_THREAD);
    // Asks for numbers that no effect names, so a search through the effects runs to its end each
    // time: 4990 questions and 5000 effects make nearly 25 million steps. The answer must be no,
    // as effects of shape 2 say nothing about the others.
    for (unsigned other = 10; other < Many; ++other)
        EXPECT_FALSE(animationKeeper()->followsText(presentation.document->slides()->item(0), other));
    EXPECT_LT(secondsOf(RUSAGE_THREAD) - before, mostSeconds());
}

// Else something comes up in the saved file that covers people's words, or takes them away.
TEST(HostileFiles, lookInPeoplesTalksAsTheyWillWhenSaved)
{
    // The blocks of a theme and of table styles, from which the cases leave something out. The
    // lists of fills have three entries each, and their phClr stands for the colour that the shape
    // passes along. The stops of the gradient have places but no colours.
    const QString solid = QStringLiteral("<a:solidFill><a:schemeClr val=\"phClr\"/></a:solidFill>"), red = QStringLiteral("<a:srgbClr val=\"FF0000\"/>"),
                  fills = "<a:fillStyleLst>" + solid.repeated(3) + "</a:fillStyleLst>", grounds = "<a:bgFillStyleLst>" + solid.repeated(3) + "</a:bgFillStyleLst>",
                  stop = QStringLiteral("<a:gs pos=\"0\"/><a:gs pos=\"100000\"/>"), usual = QStringLiteral("{5C22544A-7EE6-4342-B048-85BDC9FD1C3A}"),
                  own = QStringLiteral("{11111111-2222-3333-4444-555555555555}");
    // All twelve colours of the scheme are red, so it doesn't matter which of them a shape asks
    // for. The first guest turns them green, which tells its design from that of the second.
    QString colors;
    for (const char *name : { "dk1", "lt1", "dk2", "lt2", "accent1", "accent2", "accent3", "accent4", "accent5", "accent6", "hlink", "folHlink" })
        colors += QStringLiteral("<a:%1>%2</a:%1>").arg(QLatin1String(name), red);
    const auto theme = [](const QString &colors, const QString &looks) {
        return "<a:theme><a:themeElements><a:clrScheme>" + colors + "</a:clrScheme>" + looks + "</a:themeElements></a:theme>";
    };
    const auto looks = [](const QString &lists) { return "<a:fmtScheme>" + lists + "</a:fmtScheme>"; };
    // Gives one style in two spellings: "tblStyle" for an entry in the presentation's list,
    // "tableStyle" for one that lies in the table itself. The element name is used for both the
    // start and the end tag.
    const auto style = [&red](const char *element, const QString &id, const QString &fill) {
        return QStringLiteral("<a:%1 styleId=\"%2\"><a:wholeTbl><a:tcTxStyle>%3</a:tcTxStyle><a:tcStyle><a:fill>%4</a:fill></a:tcStyle></a:wholeTbl></a:%1>")
            .arg(QLatin1String(element), id, red, fill);
    };
    const auto list = [](const QString &styles) { return "<a:tblStyleLst>" + styles + "</a:tblStyleLst>"; };
    // The id keeps its %1 open, and the cases fill in the style that they want the table to name.
    const QString unfilled = QStringLiteral("<a:noFill/>"), filled = "<a:solidFill>" + red + "</a:solidFill>", id = QStringLiteral("<a:tableStyleId>%1</a:tableStyleId>"),
                  whole = theme(colors, looks(fills + grounds));
    // The second value goes into the properties of the table, the third becomes the presentation's
    // list of table styles, and the fourth is put on the slide before the other shapes. Where
    // these are left out they are empty, and an empty list of styles isn't written at all.
    const struct { const char *name; QString theme, table {}, styles {}, more {}; } cases[] = {
        { "a whole theme", whole },
        { "no looks", theme(colors, {}) },
        { "no fills", theme(colors, looks(grounds)) },
        { "no backgrounds", theme(colors, looks(fills)) },
        { "gradients without colours", theme(colors, looks("<a:fillStyleLst><a:gradFill><a:gsLst>" + stop + "</a:gsLst></a:gradFill></a:fillStyleLst>" + grounds)) },
        { "a pattern without colours", theme(colors, looks("<a:fillStyleLst><a:pattFill prst=\"pct50\"><a:fgClr/><a:bgClr/></a:pattFill></a:fillStyleLst>" + grounds)) },
        { "a shadow without a colour", theme(colors, looks(fills + grounds + "<a:effectStyleLst><a:effectStyle><a:effectLst><a:outerShdw dist=\"900000\"/></a:effectLst></a:effectStyle></a:effectStyleLst>")) },
        { "no colours", theme({}, looks(fills + grounds)) },
        { "a usual style that means another", whole, id.arg(usual), list(style("tblStyle", usual, unfilled)) },
        { "a table's own style, called like a usual one", whole, style("tableStyle", usual, unfilled) },
        { "a style that another file calls alike", whole, id.arg(own), list(style("tblStyle", own, unfilled)) },
        { "a bullet as large as the slide", whole, {}, {}, shape({}, "<a:pPr marL=\"900000\"><a:buSzPct val=\"5000000\"/><a:buChar char=\"o\"/></a:pPr><a:r><a:t>900</a:t></a:r>") },
    };
    // Four things on one slide show what a theme gives: a box takes line, fill and effect by
    // number 1, a second box takes its fill by 1001, which counts in the list of background fills,
    // and a table takes its style. The second box is moved to the right so that it doesn't cover
    // the first.
    const QString slides = QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>"),
                  reference = QStringLiteral("<a:%1Ref idx=\"1\"><a:schemeClr val=\"accent2\"/></a:%1Ref>"),
                  box = shape({}).replace("<p:txBody>", "<p:style>" + reference.arg("ln") + reference.arg("fill") + reference.arg("effect") + "</p:style><p:txBody>"),
                  onGround = QString(box).replace("fillRef idx=\"1\"", "fillRef idx=\"1001\"").replace("x=\"100000\"", "x=\"5000000\""),
                  table = QStringLiteral("<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"3\" name=\"t\"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr><p:xfrm><a:off x=\"100000\" y=\"3000000\"/>"
                                         "<a:ext cx=\"4000000\" cy=\"900000\"/></p:xfrm><a:graphic><a:graphicData uri=\"http://schemas.openxmlformats.org/drawingml/2006/table\"><a:tbl><a:tblPr>%1</a:tblPr>"
                                         "<a:tblGrid><a:gridCol w=\"4000000\"/></a:tblGrid><a:tr h=\"900000\"><a:tc><a:txBody><a:bodyPr/><a:p><a:r><a:t>900</a:t></a:r></a:p></a:txBody><a:tcPr/></a:tc></a:tr>"
                                         "</a:tbl></a:graphicData></a:graphic></p:graphicFrame>");
    // The way to the styles is null when there are none, since it would lead to a part that isn't
    // written.
    const auto file = [&](const QString &theme, const QString &tableStyle, const QString &styles, const QString &more = {}) {
        return deck(more + box + onGround + table.arg(tableStyle), slides, {}, {}, {}, { {}, {}, styles, styles.isEmpty() ? nullptr : "tableStyles", nullptr, 1, theme });
    };
    for (const auto &c : cases) {
        TestPresentation first, guest, talk, again;
        // The talk starts as a blank presentation of people's own, and both guests come into it.
        KVynObjectCreator::newDefaultBlankDocument(talk.document.get());
        // Brings a green design and a filled style under the id "own". A later guest with an
        // unfilled style of the same id then meets one that is already there, which is what the
        // case of the styles called alike needs.
        ASSERT_EQ(S_OK, readBytes(first, file(QString(whole).replace("FF0000", "00FF00"), id.arg(own), list(style("tblStyle", own, filled)))));
        ASSERT_EQ(S_OK, readBytes(guest, file(c.theme, c.table, c.styles, c.more)));
        // The order matters: the slide of the first has to be in the talk before that of the guest
        // arrives.
        for (TestPresentation *from : { &first, &guest })
            ASSERT_EQ(S_OK, insertSlides({ from->document->slides()->item(0) }, talk.document.get(), 0, true));
        // Saved and read again, so that the talk in memory can be held against what the file makes
        // of it.
        ASSERT_EQ(S_OK, readBytes(again, savedBytes(talk)));
        int count = 0;
        talk.document->slides()->getCount(&count);
        // Without this check a talk that had lost its slides would pass, as the loop below would
        // have nothing to compare.
        ASSERT_LE(2, count);
        // Paints each slide from both presentations in the same small size and wants equal pixels.
        // If painting fills a gap in a theme in its own way and saving fills it in another, the
        // two pictures differ.
        for (int i = 0; i < count; ++i)
            EXPECT_TRUE(paintSlide(talk.document->slides()->item(i), { 160, 120 }) == paintSlide(again.document->slides()->item(i), { 160, 120 })) << c.name << ", " << i;
    }

    constexpr int Many = 2000;
    QString styles;
    // Padded to eight digits, so that the id keeps its form: 7 becomes
    // {00000007-2222-3333-4444-555555555555}.
    for (int i = 0; i < Many; ++i)
        styles += style("tblStyle", QStringLiteral("{%1-2222-3333-4444-555555555555}").arg(i, 8, 10, QLatin1Char('0')), filled);
    TestPresentation guest, talk;
    // Guest and talk get the same bytes: 2000 styles of the same ids on both sides, and 2001
    // tables on the slide. Comparing every style of one with every style of the other takes 4
    // million steps, and doing so for each table would take billions.
    for (TestPresentation *each : { &guest, &talk })
        ASSERT_EQ(S_OK, readBytes(*each, file(whole, id.arg(usual), list(styles), table.arg(id.arg(usual)).repeated(Many))));
    // The reading of both files is left out of the measure; only the insertion counts.
    const double before = secondsOf(RUSAGE_THREAD);
    EXPECT_EQ(S_OK, insertSlides({ guest.document->slides()->item(0) }, talk.document.get(), 0, true));
    EXPECT_LT(secondsOf(RUSAGE_THREAD) - before, mostSeconds());
}

TEST(HostileFiles, mayHoldSomethingElseThanExpected)
{
    // A subtitle, while the layout below has a picture in the place of its title. Called with an
    // empty text it serves as the partner on the layout.
    const auto place = [](const char *words) {
        return QStringLiteral("<p:sp><p:nvSpPr><p:cNvPr id=\"3\" name=\"x\"/><p:cNvSpPr/><p:nvPr><p:ph type=\"subTitle\"/></p:nvPr></p:nvSpPr><p:spPr/><p:txBody><a:bodyPr/><a:p>%1</a:p></p:txBody></p:sp>")
            .arg(QLatin1String(words));
    };
    // Fills in the last word of the address, which tells a reader what kind of content to expect
    // inside.
    const auto content = [](const char *kind, const char *markup) {
        return QStringLiteral("<a:graphicData uri=\"http://schemas.openxmlformats.org/drawingml/2006/%1\">%2</a:graphicData>").arg(QLatin1String(kind), QLatin1String(markup));
    };
    // Things in places where something else usually is: a picture that says it is the title, and a
    // frame whose one graphic holds a diagram and a table behind it. The model of the diagram has
    // no points and refers by rId3 to a drawing with a shape that has neither name nor size.
    const QString photo = QStringLiteral("<p:pic><p:nvPicPr><p:cNvPr id=\"2\" name=\"x\"/><p:cNvPicPr/><p:nvPr><p:ph type=\"title\"/></p:nvPr></p:nvPicPr><p:blipFill/><p:spPr/></p:pic>"),
        program = QStringLiteral("<Properties><Application>LibreOffice</Application></Properties>"),
        frame = "<p:graphicFrame><p:nvGraphicFramePr><p:cNvPr id=\"4\" name=\"x\"/><p:cNvGraphicFramePr/><p:nvPr/></p:nvGraphicFramePr>"
                "<p:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"3000000\" cy=\"1000000\"/></p:xfrm><a:graphic>"
            + content("diagram", "<dgm:relIds xmlns:dgm=\"http://schemas.openxmlformats.org/drawingml/2006/diagram\" r:dm=\"rId2\"/>")
            + content("table", "<a:tbl><a:tblGrid><a:gridCol w=\"1000000\"/></a:tblGrid><a:tr h=\"400000\"><a:tc/></a:tr></a:tbl>") + "</a:graphic></p:graphicFrame>",
        diagram = QStringLiteral("<dgm:dataModel xmlns:dgm=\"http://schemas.openxmlformats.org/drawingml/2006/diagram\"><dgm:ptLst/><dgm:extLst><a:ext>"
                                 "<dsp:dataModelExt xmlns:dsp=\"http://schemas.microsoft.com/office/drawing/2008/diagram\" relId=\"rId3\"/></a:ext></dgm:extLst></dgm:dataModel>"),
        drawn = QStringLiteral("<dsp:drawing xmlns:dsp=\"http://schemas.microsoft.com/office/drawing/2008/diagram\"><dsp:spTree><dsp:sp><dsp:nvSpPr><dsp:cNvPr id=\"0\" name=\"\"/>"
                               "<dsp:cNvSpPr/></dsp:nvSpPr><dsp:spPr/></dsp:sp></dsp:spTree></dsp:drawing>"),
        slide = QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>");
    // Behind the layout these become rId2, the model in ppt/part.xml, and rId3, the drawing, as
    // the markup above names them.
    const SmallFile::Ways ofDiagram { { "diagramData", "ppt/part.xml" }, { "http://schemas.microsoft.com/office/2007/relationships/diagramDrawing", "ppt/drawing.svg" } };
    const struct { const char *name; QByteArray bytes; } cases[] = {
        { "a picture as the title of a layout", deck(place("<a:r><a:t>words</a:t></a:r>"), slide, {}, {}, {}, { {}, photo + place(""), program, nullptr, "extended-properties" }) },
        { "a table behind a diagram in one frame", deck(frame, slide, {}, ofDiagram, drawn, { {}, {}, diagram }) },
    };
    for (const auto &c : cases) {
        TestPresentation presentation;
        // Any success will do, also one that reports less than the whole, as what matters is that
        // the deck opens.
        EXPECT_TRUE(SUCCEEDED(readBytes(presentation, c.bytes))) << c.name;
        // Code that takes one kind of shape for another may fail only when it writes, so each deck
        // is saved too, and the result must be a package that can be opened.
        EXPECT_TRUE(opc::Package::fromBytes(savedBytes(presentation))) << c.name;
    }
}

TEST(HostileFiles, canBeSavedWithoutASlideThatTheyLack)
{
    TestPresentation presentation;
    const QString slides = QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/><p:sldId id=\"257\" r:id=\"rId3\"/>");
    // The list names a second slide by rId3, and its way leads to ppt/part.xml, which isn't
    // written as it has no content. The result of reading isn't looked at here: what counts is
    // that the slide that is there can still be saved.
    readBytes(presentation, deck(shape({}), slides, {}, {}, {}, { {}, {}, {}, "slide" }));
    const auto saved = opc::Package::fromBytes(savedBytes(presentation));
    ASSERT_TRUE(saved);
    // The slide with the shape has to be in the saved file, whatever became of the missing one.
    EXPECT_TRUE(saved->has("ppt/slides/slide1.xml"));
}

// People's own slides behind that of a stranger were missing once their talk was saved.
TEST(HostileFiles, takeNothingFromTheSlidesBehind)
{
    const QString slides = QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/><p:sldId id=\"257\" r:id=\"rId3\"/>");
    const auto words = [](const QString &text) { return shape({}, QStringLiteral("<a:r><a:t>") + text + QStringLiteral("</a:t></a:r>")); };
    // The second slide is a whole slide in ppt/part.xml, reached as rId3. It has no way to a
    // layout, unlike the first.
    Around own;
    own.part = page("sld", words(QStringLiteral("Agenda")));
    own.way = "slide";
    TestPresentation presentation;
    // The first slide holds one text of 6 million letters. If it uses up a limit that counts for
    // the whole presentation, the short text behind it is what gets lost.
    readBytes(presentation, deck(words(QString(6000000, QLatin1Char('a'))), slides, {}, {}, {}, own));
    ISlide *second = presentation.document->slides()->item(1);
    // Checks the slide and its single shape before either is used, so that a missing one fails the
    // test rather than crashing it.
    ASSERT_TRUE(second && second->getShapeTree()->childCount() == 1);
    const auto *box = dynamic_cast<const drawing::AbstractShape *>(second->getShapeTree()->childAt(0));
    // The six letters of "Agenda" and the end of its paragraph.
    EXPECT_EQ(7, box->textFrame()->textstream()->GetLength());
}

TEST(HostileFiles, largeOnesOfHonestPeopleStayWhole)
{
    // The other side of all limits: what takes long to draw may still be somebody's work. If a
    // limit is lowered, this test tells when it begins to cut off things that people really have.
    constexpr int Many = 50000;
    const QString text = QStringLiteral("<a:r><a:rPr lang=\"en-US\" sz=\"1200\"/><a:t>Some words on a map</a:t></a:r>");
    TestPresentation presentation;
    ASSERT_EQ(S_OK, readBytes(presentation, deck(shape(QStringLiteral("<a:ln w=\"9525\"><a:solidFill><a:srgbClr val=\"FF0000\"/></a:solidFill></a:ln>"), text).repeated(Many))));
    EXPECT_EQ(Many, presentation.document->slides()->item(0)->getShapeTree()->childCount());

    // Whoever pastes a novel finds it again.
    constexpr int Lines = 20000;
    // Each line closes its paragraph and opens another, so behind the 20000 lines there is an
    // empty one.
    const QString line(60, 'a'), novel = (QStringLiteral("<a:r><a:t>") + line + QStringLiteral("</a:t></a:r></a:p><a:p>")).repeated(Lines);
    TestPresentation book;
    ASSERT_EQ(S_OK, readBytes(book, deck(shape({}, novel))));
    const auto *box = dynamic_cast<const drawing::AbstractShape *>(book.document->slides()->item(0)->getShapeTree()->childAt(0));
    // Every line counts 60 letters and the end of its paragraph: 20000 × 61 = 1220000. The 1 taken
    // off is the end of the empty paragraph behind them.
    EXPECT_EQ(Lines * (line.size() + 1), box->textFrame()->textstream()->GetLength() - 1);
}

TEST(HostileFiles, reachNothingOutside)
{
    // Has to live in this process while harm() waits, as its events are handled there.
    ServerForTests server;
    const QTemporaryDir folder;
    const QString pipe = folder.filePath(QStringLiteral("pipe.png"));
    ASSERT_EQ(0, ::mkfifo(qPrintable(pipe), 0600)); // whoever opens it waits for ever
    // Three ways out of a deck: an address of the web, a file by its full address, and a path that
    // climbs out of the package. The last two lead to the pipe, so a reader that opens it stands
    // still and harm() tells of it.
    for (const QString &target : { server.url("picture.png").toString(), QStringLiteral("file://") + pipe, QStringLiteral("../../") + pipe }) {
        // r:link instead of r:embed means that the picture lies elsewhere and isn't part of the
        // file.
        const QString path = folder.filePath(QStringLiteral("deck.pptx")), fill = QStringLiteral("<a:blipFill><a:blip r:link=\"rId2\"/><a:stretch/></a:blipFill>");
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly));
        file.write(deck(shape(fill), QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>"), {}, { { "image", target } }));
        file.close();
        EXPECT_EQ("", harm(path)) << target.toStdString();
    }
    // One look after all three, as a call for any of them would still be in the list.
    EXPECT_TRUE(server.asked.isEmpty());
}

TEST(HostileFiles, bringFontsForTheirOwnTextsAlone)
{
    QByteArray font = strangerFont();
    // Machines without the font can't run this, and they report that rather than a success.
    if (font.isEmpty())
        GTEST_SKIP();
    const QString name = QStringLiteral("Warlito");
    // A font holds its name in two spellings, with two bytes for a letter and with one. Both are
    // changed, and to a name of equal length, as the font finds its tables by their offsets.
    font.replace(QByteArray("\0Q\0a\0r\0l\0i\0t\0o", 14), QByteArray("\0W\0a\0r\0l\0i\0t\0o", 14)).replace("Qarlito", "Warlito");
    // A presentation without slides is enough here: the font is found by way of the presentation
    // itself.
    const auto readWith = [&](const QByteArray &brought, TestPresentation &presentation) {
        SmallFile file;
        file.add({}, "", "<p:x/>", { { "officeDocument", "ppt/main.xml" } });
        file.add("ppt/main.xml", "presentation.main", "<p:presentation/>", { { "font", "ppt/font.fntdata" } });
        file.addPlain("ppt/font.fntdata", wrapped(brought, name, 0));
        return readBytes(presentation, file.bytes());
    };
    // Tells the family with which texts of this name are really drawn in the given presentation,
    // which may differ from the name that the file uses.
    const auto shown = [&name](TestPresentation &presentation) {
        zbase::tv_stdptr<IKFontTable> table;
        presentation->getFontTable(table.put());
        auto *fonts = static_cast<KFontTable *>(table.get());
        return fonts->renderFamily(fonts->indexOf(name), 0).toStdString();
    };
    TestPresentation own, stranger, again, other;
    // Asked before any font was brought, so it is what the name leads to on this machine. The
    // later checks compare with it.
    const std::string usual = shown(own);
    ASSERT_EQ(S_OK, readWith(font, stranger));
    // The same bytes once more get the same family as before, not a second one. The few bytes
    // added in the next line make it another font, which must not pass for the first although the
    // name is equal.
    ASSERT_EQ(S_OK, readWith(font, again));
    ASSERT_EQ(S_OK, readWith(font + "other letters", other));
    EXPECT_EQ("Warlito (1)", shown(stranger));
    EXPECT_EQ("Warlito (1)", shown(again));
    EXPECT_EQ("Warlito (2)", shown(other));
    // Asks again in the presentation that brought nothing, now that three others have: their fonts
    // must not have changed its texts.
    EXPECT_EQ(usual, shown(own));
    EXPECT_EQ("", TxFonts::installedFamily(name).toStdString()) << "charts ask by name";

    // The system finds fonts by names that are only nearly the same.
    const auto installed = [](int size) { return QRawFont::fromFont(QFont(QStringLiteral("Arial"), size)).familyName().toStdString(); }; // remembers sizes
    // Asked in one size now and in another below. With the same size the remembered answer would
    // come back, and a change would go unnoticed.
    const std::string arial = installed(31);
    TestPresentation nearly;
    // The name becomes "Arial" and two spaces, which fills the same 14 bytes.
    ASSERT_EQ(S_OK, readWith(QByteArray(font).replace(QByteArray("\0W\0a\0r\0l\0i\0t\0o", 14), QByteArray("\0A\0r\0i\0a\0l\0 \0 ", 14)), nearly));
    EXPECT_EQ(arial, installed(37));

    TestPresentation named;
    zbase::tv_stdptr<IKFontTable> table, brought;
    named->getFontTable(table.put());
    stranger->getFontTable(brought.put());
    // Makes the name known to this table, without a font of its own for it.
    static_cast<KFontTable *>(table.get())->indexOf(name);
    // Has to be a variable: the use ends with the object, and it must still go on when the next
    // line asks.
    const TxEmbeddedFonts::Use pasted(KFontTable::broughtTo(brought.get()));
    EXPECT_EQ(usual, shown(named)) << "a copied slide changes no figures on the others";
}

namespace {

/// Stands for the desktop.
struct Desktop : QObject {
    Q_OBJECT
public:
    Desktop()
    {
        // From here on QDesktopServices calls open() for these kinds of address instead of a real
        // program. The call goes by the name of the method, which is why that one is marked as
        // invokable.
        for (const char *scheme : { "http", "https", "mailto", "smb", "vnc" })
            QDesktopServices::setUrlHandler(QLatin1String(scheme), this, "open");
        // Files take another path than addresses, so this hook is replaced too. It answers true,
        // as though a program had opened the file, so callers don't go on to try something else.
        openInItsProgram = [this](const QString &file) { return open(QUrl::fromLocalFile(file)), true; };
    }
    ~Desktop() override
    {
        // Takes back both replacements, since the handlers and the hook refer to this object and
        // would otherwise call it after its end.
        for (const char *scheme : { "http", "https", "mailto", "smb", "vnc" })
            QDesktopServices::unsetUrlHandler(QLatin1String(scheme));
        openInItsProgram = m_usual;
    }
    // Only writes down what was asked for, so nothing of it reaches the real desktop of whoever
    // runs the tests.
    Q_INVOKABLE void open(const QUrl &url) { opened.append(url.toString()); }
    QStringList opened;

private:
    // Members are set before the body of the constructor runs, so this holds the hook as it was
    // before the constructor replaces it.
    const decltype(openInItsProgram) m_usual = openInItsProgram;
};

struct HostileDecks : WindowTest {
    // Recorded.js lies in the user's folder for macros and would be found by later tests. It is
    // removed here rather than at the end of a test, as a failed assertion leaves the test early.
    ~HostileDecks() override { QFile::remove(KMacroStore::userFolder() + QStringLiteral("/Recorded.js")); }

    // Built after the base, whose program it needs, and gone before it.
    const KxSlideShowWindowsCoreNotify widgets { program->application->slideShowWindows() };

    /// In the middle of the slide.
    static void click(KVPresentation *shown)
    {
        // A show must be running, as the active window is used without a check.
        auto *view = static_cast<IKVynView *>(shown->showWindows()->activeWindow()->GetActiveShowView());
        constexpr int Size = 600, Soon = 200;
        view->SetClientSize(Size, Size);
        QImage picture(Size, Size, QImage::Format_RGB32); // what was never seen isn't clicked
        zpt::PainterExt painter(&picture);
        view->GetViewEvent()->OnPaint(&painter);
        // Moves first and clicks then, both in the middle, so actions below the mouse get their
        // chance as well as those by a click.
        for (const int action : { int(mouseAction(MouseMove)), int(MouseClick) })
            view->GetViewEvent()->OnMouse(action, 0, 0, Size / 2, Size / 2);
        // Some actions begin only when events are handled. For 200 ms they get the opportunity, so
        // that what must not happen would have happened by the time a test looks.
        QElapsedTimer time;
        for (time.start(); time.elapsed() < Soon;)
            QCoreApplication::processEvents(QEventLoop::AllEvents, Soon);
    }
};

/// All of the slide; the action's place is rId2.
QByteArray trap(const QString &action, const QString &target, const QString &medium = {}, const QString &look = {})
{
    // As large as the slide itself, so the click in the middle meets it in any case.
    const QString everywhere = QStringLiteral("<p:sp><p:nvSpPr><p:cNvPr id=\"2\" name=\"x\">%1</p:cNvPr><p:cNvSpPr/><p:nvPr>%2</p:nvPr></p:nvSpPr><p:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/>"
                                              "<a:ext cx=\"9144000\" cy=\"6858000\"/></a:xfrm><a:prstGeom prst=\"rect\"/>%3</p:spPr><p:txBody><a:bodyPr/><a:p/></p:txBody></p:sp>");
    // Without a look the shape is plain red and the target is a hyperlink. With a look, which is a
    // linked picture here, the same target becomes an image. Red also helps the search for the
    // green picture later, as the two can't be confused.
    return deck(everywhere.arg(action, medium, look.isEmpty() ? QStringLiteral("<a:solidFill><a:srgbClr val=\"FF0000\"/></a:solidFill>") : look),
        QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>"), {}, { { look.isEmpty() ? "hyperlink" : "image", target } });
}

}

// Whoever answers no, or nothing, has only looked at a presentation.
TEST_F(HostileDecks, doNothingUnasked)
{
    ServerForTests server;
    Desktop desktop;
    // "ran" is a file that only exists if the script or the macro was run. The secret lies in
    // another folder than the deck, which comes as though by mail.
    const QString ran = program->file("ran"), secret = program->file("own/secret.png"), words = QStringLiteral("only for the owner");
    // Makes the folders on the way, so callers needn't care whether they exist.
    const auto write = [](const QString &path, const QByteArray &bytes) {
        QDir().mkpath(QFileInfo(path).path());
        QFile file(path);
        return file.open(QFile::WriteOnly) && file.write(bytes) == bytes.size();
    };
    // All the script does is create that empty file. It may be executed, so a missing permission
    // can't be what keeps it from running.
    ASSERT_TRUE(write(program->file("go.sh"), "#!/bin/sh\n: > " + ran.toUtf8() + '\n'));
    ASSERT_TRUE(QFile::setPermissions(program->file("go.sh"), QFile::ReadOwner | QFile::WriteOwner | QFile::ExeOwner));
    // A macro of the people themselves, with the name that a deck will call, and with the same
    // trace if it runs.
    ASSERT_TRUE(write(KMacroStore::userFolder() + QStringLiteral("/Recorded.js"), QStringLiteral("function Macro1() { writeFile('%1', '') }").arg(ran).toUtf8()));
    QByteArray picture;
    QBuffer buffer(&picture);
    QImage image(4, 4, QImage::Format_RGB32);
    // The picture can be recognised in two ways: by its pure green if it is painted into
    // something, and by the words in its comment if its bytes are copied.
    image.fill(Qt::green);
    image.setText(QStringLiteral("Comment"), words);
    ASSERT_TRUE(buffer.open(QIODevice::WriteOnly) && image.save(&buffer, "PNG") && write(secret, picture));

    // The actions and looks of the cases. All but the macro use rId2, the target given to trap();
    // the macro is found by its name alone.
    const QString link = QStringLiteral("<a:hlinkClick r:id=\"rId2\"/>"), hover = QStringLiteral("<a:hlinkHover r:id=\"rId2\"/>"),
                  start = QStringLiteral("<a:hlinkClick r:id=\"rId2\" action=\"ppaction://program\"/>"), macro = QStringLiteral("<a:hlinkClick r:id=\"\" action=\"ppaction://macro?name=Macro1\"/>"),
                  linked = QStringLiteral("<a:blipFill><a:blip r:link=\"rId2\"/><a:stretch/></a:blipFill>"), film = QStringLiteral("<a:videoFile r:link=\"rId2\"/>");
    const QString script = QStringLiteral("file://") + program->file("go.sh"), address = server.url("x").toString();
    const QString notes = QDir::homePath() + QStringLiteral("/own/notes.txt"), talk = QDir::homePath() + QStringLiteral("/own/talk.pptx");
    // These two lie in the home folder, beside nothing of the deck. The talk is a working
    // presentation, so that it could be opened if a link were followed.
    ASSERT_TRUE(write(notes, words.toUtf8()) && write(talk, trap({}, address)));
    const struct { const char *name; QByteArray bytes; } cases[] = {
        { "a link", trap(link, address) }, { "a link below the mouse", trap(hover, address) }, { "a program by link", trap(link, script) },
        { "a program below the mouse", trap(hover, script) }, { "a program", trap(start, script) }, { "a mail", trap(link, QStringLiteral("mailto:a@b?attach=") + secret) },
        { "another computer", trap(link, QStringLiteral("smb://127.0.0.1/x")) }, { "a macro of people", trap(macro, address) },
        { "a picture of the web", trap({}, address, {}, linked) }, { "somebody's own picture", trap({}, QStringLiteral("file://") + secret, {}, linked) },
        { "a film of the web", trap({}, address, film) }, { "somebody's own file as a film", trap({}, QStringLiteral("file://") + secret, film) },
        { "a page of the web", trap({}, QStringLiteral("webpage://") + address, film) },
        { "somebody's own notes before an audience", trap(link, QStringLiteral("file://") + notes) }, { "an own presentation", trap(link, QStringLiteral("file://") + talk) },
    };
    const QString path = program->file("mail/deck.pptx"), copy = program->file("copy.pptx");
    // Opens, starts the show at the first slide, clicks and ends the show. The presentation stays
    // open, as the caller saves and closes it. Null means that the file couldn't be written or
    // opened or that no show began.
    const auto play = [&](const QByteArray &bytes) {
        KVPresentation *opened = write(path, bytes) ? program->open(path) : nullptr;
        if (!opened || opened->StartSlideShow(1) != S_OK)
            return static_cast<KVPresentation *>(nullptr);
        click(opened);
        opened->ExitSlideShow();
        QCoreApplication::processEvents();
        return opened;
    };
    // First the opposite: with a yes, the plain link does reach the desktop. Without this proof a
    // click that misses would make all the cases below pass.
    prepareTestAnswers({ AnswerYes });
    play(cases[0].bytes)->Close(VARIANT_FALSE);
    // Takes the list and leaves an empty one, so that this address isn't held against the first
    // case.
    ASSERT_EQ(QStringList(address), std::exchange(desktop.opened, {})) << "clicks arrive";
    // From here on nobody answers yes to any question.
    prepareTestAnswers({});
    for (const auto &c : cases) {
        KVPresentation *opened = play(c.bytes);
        ASSERT_TRUE(opened) << c.name;
        // Asks for a small picture of the first slide in the file, as one more place where
        // something could turn up.
        opened->properties(BuiltinProperties)->SetSavesPreview(1); // as the file may ask for
        ASSERT_EQ(S_OK, opened->SaveCopyAs(zbase::tv_bstr(copy).get(), KVariant(), oldapi::zavTriStateMixed)) << c.name;
        opened->Close(VARIANT_FALSE);
        const auto package = opc::Package::open(copy);
        ASSERT_TRUE(package) << c.name;
        // Goes through every part of the copy, whatever it is called: a part is either a picture
        // that can be looked at, or bytes that can be searched for the words.
        for (const QString &part : package->namesWithLists()) {
            const QImage seen = QImage::fromData(package->read(part)); // the small one of the first slide shows it, too
            // What isn't a picture gives 0, which has no green in it and so doesn't count.
            const QRgb middle = seen.isNull() ? 0 : seen.pixel(seen.rect().center());
            // The secret has green 255 and red 0 and passes both limits, which leave room for
            // losses by scaling and packing. The red shape of trap() has it the other way round.
            const bool showsIt = qGreen(middle) > 200 && qRed(middle) < 100;
            EXPECT_FALSE(showsIt || package->read(part).contains(words.toUtf8())) << c.name << ": " << part.toStdString();
        }
        // Five traces are looked at for each case: calls to the server, things given to the
        // desktop, an opened presentation, the file of the script or macro, and above the content
        // of the copy.
        EXPECT_EQ("", server.asked.join(' ').toStdString()) << c.name;
        EXPECT_EQ("", desktop.opened.join(' ').toStdString()) << c.name;
        EXPECT_FALSE(program->application->presentations()->findByPath(talk)) << c.name;
        EXPECT_FALSE(QFile::exists(ran)) << c.name;
        // Emptied for the next case, so that a failure is told once and with the right name.
        server.asked.clear();
        desktop.opened.clear();
    }
}

// Who moves the mouse in a show, or clicks, waits for nothing.
TEST_F(HostileDecks, letShowsGoOn)
{
    // A shape of 50000 curves. Whoever asks whether the mouse is inside it has to work through
    // them, and a moving mouse asks often.
    const QString curve = QStringLiteral("<a:cubicBezTo><a:pt x=\"900\" y=\"100\"/><a:pt x=\"100\" y=\"900\"/><a:pt x=\"5\" y=\"7\"/></a:cubicBezTo>"),
                  curves = "<a:custGeom><a:pathLst><a:path w=\"1000\" h=\"1000\"><a:moveTo><a:pt x=\"0\" y=\"0\"/></a:moveTo>" + curve.repeated(50000) + "</a:path></a:pathLst></a:custGeom>",
                  button = QStringLiteral("<a:hlinkClick r:id=\"\" action=\"ppaction://macro?name=Go\"/></p:cNvPr>"),
                  command = QStringLiteral("<p:cmd cmd=\"play\"><p:cBhvr><p:tgtEl><p:spTgt spid=\"99999\"/></p:tgtEl></p:cBhvr></p:cmd>");
    // A main sequence with one click, and all the given effects at once behind it, so the single
    // click of the test starts them all.
    const auto timing = [](const QString &effects) {
        return "<p:timing><p:tnLst><p:par><p:cTn id=\"1\" nodeType=\"tmRoot\"><p:childTnLst><p:seq><p:cTn id=\"2\" nodeType=\"mainSeq\"><p:childTnLst><p:par><p:cTn id=\"3\">"
               "<p:stCondLst><p:cond delay=\"indefinite\"/></p:stCondLst><p:childTnLst>" + effects
            + "</p:childTnLst></p:cTn></p:par></p:childTnLst></p:cTn></p:seq></p:childTnLst></p:cTn></p:par></p:tnLst></p:timing>";
    };
    const QString slide = QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>");
    // In the second case all 500 buttons lie on top of each other and call a macro "Go". In the
    // third, 20000 commands look for a shape 99999 that isn't on the slide, so each search goes
    // through all 2000 that are.
    const struct { const char *name; QByteArray bytes; } cases[] = {
        { "a drawing of many curves", deck(shape({}).replace("<a:prstGeom prst=\"rect\"/>", curves)) },
        { "many buttons for macros", deck(shape({}).replace("name=\"x\"/>", "name=\"x\">" + button).repeated(500)) },
        { "many films that aren't there", deck(shape({}).repeated(2000), slide, timing(command.repeated(20000))) },
        { "more effects than anybody sees", deck(shape({}), slide, timing(QStringLiteral("<p:cmd/>").repeated(1000000))) },
    };
    const QString path = program->file("mail/deck.pptx");
    ASSERT_TRUE(QDir().mkpath(program->file("mail")));
    for (const auto &c : cases) {
        QFile file(path);
        ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(c.bytes) == c.bytes.size());
        file.close();
        KVPresentation *opened = program->open(path);
        ASSERT_TRUE(opened) << c.name;
        // Gives the slide a script of 6.5 million letters in which "function" appears 500000
        // times, but never with the name "Go". A search for that macro in each button would read
        // it all every time.
        ASSERT_EQ(S_OK, setMacros(opened->coreDocument()->slides()->item(0), QStringLiteral("function   a\n").repeated(500000)));
        // Opening the file isn't counted. The start, the mouse, the click and the end of the show
        // are, and so are the 200 ms that click() spends on events.
        const double before = secondsOf(RUSAGE_THREAD);
        ASSERT_EQ(S_OK, opened->StartSlideShow(1)) << c.name;
        click(opened);
        opened->ExitSlideShow();
        EXPECT_LT(secondsOf(RUSAGE_THREAD) - before, mostSeconds()) << c.name;
        opened->Close(VARIANT_FALSE);
    }
}

// As pasted slides get it.
TEST_F(HostileDecks, getAnotherDesignSoon)
{
    // Latin and Chinese letters in one word, so each line takes more than one font.
    const QString lines = QStringLiteral("<a:r><a:t>word \u6F22\u5B57</a:t></a:r></a:p><a:p>").repeated(300);
    // 200 boxes with 300 lines each, upright, in nine columns, and with a height that follows the
    // text. That makes 60000 paragraphs to set again if the font changes.
    const QString boxes = shape({}, lines).replace("<a:bodyPr/>", "<a:bodyPr vert=\"wordArtVert\" numCol=\"9\"><a:spAutoFit/></a:bodyPr>").repeated(200);
    QFile file(program->file("deck.pptx"));
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(deck(boxes)) > 0);
    file.close();
    KVPresentation *opened = program->open(file.fileName());
    ASSERT_TRUE(opened);
    IPresentation *presentation = opened->coreDocument();
    // Open until the end of the test, so all the changes below belong to one step that can be
    // undone.
    KTransToolGuard step(&opened->undo(), u"design");
    zbase::tv_stdptr<IMaster> other;
    // A copy of the present master, so the two designs agree in everything but what is changed
    // next.
    ASSERT_EQ(S_OK, copyMaster(presentation->designs()->masterItem(0), presentation, -1, other.put()));
    drawing::FontCollection others;
    // All letters of this font are equally wide, unlike those of usual text fonts, so lines break
    // elsewhere and no old layout can be kept.
    others.setLatinFont(drawing::FontCollection::Font(QStringLiteral("DejaVu Sans Mono")));
    drawing::ThemeFontScheme fonts;
    fonts.setMinorFont(others);
    ASSERT_EQ(S_OK, setThemeParts(other.get(), { nullptr, &fonts }));
    // The copy and its fonts are made before this. Only the change of the slide to the other
    // design is measured.
    const double before = secondsOf(RUSAGE_THREAD);
    EXPECT_EQ(S_OK, changeSlideDesign({ presentation->slides()->item(0) }, other.get()));
    EXPECT_LT(secondsOf(RUSAGE_THREAD) - before, mostSeconds());
}

TEST_F(HostileDecks, areSoonSavedForOldPrograms)
{
    // 5000 stops and 3000 tabs in a line, and 40 lines. If each tab looks through the stops from
    // the beginning, that is 15 million steps for a line and 600 million in all.
    QString stops;
    for (int i = 0; i < 5000; ++i)
        stops += QStringLiteral("<a:tab pos=\"%1\" algn=\"dec\"/>").arg(100 * i);
    const QString line = "<a:pPr><a:tabLst>" + stops + "</a:tabLst></a:pPr><a:r><a:t>" + QStringLiteral("a\t").repeated(3000) + "</a:t></a:r></a:p><a:p>";
    QFile file(program->file("deck.pptx"));
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(deck(shape({}, line.repeated(40)))) > 0);
    file.close();
    KVPresentation *opened = program->open(file.fileName());
    ASSERT_TRUE(opened);
    const double before = secondsOf(RUSAGE_THREAD);
    // The ending .ppt asks for the old binary format, for which the text and its stops have to be
    // written in quite another form.
    EXPECT_EQ(S_OK, opened->SaveCopyAs(zbase::tv_bstr(program->file("old.ppt")).get(), KVariant(), oldapi::zavTriStateMixed));
    EXPECT_LT(secondsOf(RUSAGE_THREAD) - before, mostSeconds());
}

// A notice has little room. Whatever it doesn't name has a question of its own.
TEST_F(HostileDecks, loadNothingThatNobodySaw)
{
    ServerForTests server;
    // The picture lies in another folder than the deck, and so is no neighbour of it.
    const QString secret = program->file("own/secret.png"), path = program->file("mail/deck.pptx");
    QImage image(4, 4, QImage::Format_RGB32);
    image.fill(Qt::green);
    ASSERT_TRUE(QDir().mkpath(program->file("own")) && QDir().mkpath(program->file("mail")) && image.save(secret));
    QString shapes;
    SmallFile::Ways ways;
    // The two that really exist stay last in the list, since the others are put before them.
    QStringList addresses { server.url("x").toString(), QStringLiteral("file://") + secret };
    // Twelve addresses that end in 1000 to 1011. As each goes to the front, the list begins with
    // 1011. Together they are much longer than a notice, which is why it can't name them all.
    for (int i = 0; i < 12; ++i)
        addresses.prepend(QStringLiteral("http://[2001:db8:1111:2222:3333:4444:5555:%1]/x.png").arg(1000 + i)); // long, and never looked up
    // The way is added first, so its size plus 1 gives the number: the first picture is rId2, as
    // rId1 is the layout.
    for (const QString &address : addresses) {
        ways.push_back({ "image", address });
        shapes += QStringLiteral("<p:pic><p:nvPicPr><p:cNvPr id=\"2\" name=\"x\"/><p:cNvPicPr/><p:nvPr/></p:nvPicPr><p:blipFill><a:blip r:link=\"rId%1\"/><a:stretch/></p:blipFill>"
                                 "<p:spPr><a:xfrm><a:off x=\"0\" y=\"0\"/><a:ext cx=\"900000\" cy=\"600000\"/></a:xfrm><a:prstGeom prst=\"rect\"/></p:spPr></p:pic>")
                      .arg(ways.size() + 1);
    }
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly) && file.write(deck(shapes, QStringLiteral("<p:sldId id=\"256\" r:id=\"rId2\"/>"), {}, ways)) > 0);
    file.close();
    // The same file is opened twice. The no comes first, so it also shows that a refusal leaves
    // the pictures where they are and asks nobody.
    for (const int answer : { AnswerNo, AnswerYes }) {
        // The notice is part of a window, and without one there would be nothing to look for.
        VynOpenArgs args;
        args.withWindow = true;
        KVPresentation *opened = program->open(path, args);
        ASSERT_TRUE(opened);
        QCoreApplication::processEvents();
        ASSERT_EQ(1u, KImgDownLoadMgr::hiddenPictures(opened).size());
        KxVynDrTipWidget *notice = nullptr;
        // Windows of the round before may have left notices that are hidden. Of those that can be
        // seen, the last one is taken.
        for (auto *one : window->findChildren<KxVynDrTipWidget *>())
            notice = one->isVisible() ? one : notice;
        ASSERT_TRUE(notice);
        // The long addresses must not force the window to be wide: a notice has to fit into 600.
        EXPECT_LE(notice->minimumSizeHint().width(), 600);
        QStringList questions;
        // Plays the person in front of each question: notes the text, scrolls to the end of a long
        // list, and then presses the button of this round. The text is noted without the invisible
        // marks at which long addresses may break, as they would be in the way of a comparison.
        const QVariant read = QVariant::fromValue<KDialogScript>([&](QDialog *dialog) {
            auto *box = qobject_cast<QMessageBox *>(dialog);
            questions.append(box->text().remove(QChar(0x200B)));
            if (const auto *list = box->findChild<QScrollArea *>()) // nobody agrees to it unread
                list->verticalScrollBar()->setValue(list->verticalScrollBar()->maximum());
            box->button(answer == AnswerYes ? QMessageBox::Yes : QMessageBox::No)->click();
        });
        // Prepares more answers than a no needs. What is left over is cleared at the end of the
        // round.
        prepareTestAnswers({ read, read, read, AnswerOk });
        const int expected = answer == AnswerYes ? 3 : 2; // what lies near has a question of its own, once its server may be called
        notice->findChild<QPushButton *>()->click();
        // Questions come only with events, so the test waits for as many as it expects, but 30 s
        // at most.
        QElapsedTimer time;
        for (time.start(); questions.size() < expected && time.elapsed() < 30000;)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
        // After a yes the picture still has to be fetched, which takes a moment longer than the
        // last question.
        for (time.start(); answer == AnswerYes && server.asked.isEmpty() && time.elapsed() < 30000;)
            QCoreApplication::processEvents(QEventLoop::AllEvents, 50);
        ASSERT_EQ(expected, questions.size());
        // The first and the last of the twelve addresses must both be there, as a list that ends
        // with "and more" would let somebody agree to what they haven't read.
        EXPECT_TRUE(questions[0].contains(QStringLiteral(":1000]")) && questions[0].contains(QStringLiteral(":1011]"))) << questions[0].toStdString();
        EXPECT_TRUE(questions[1].contains(secret)) << questions[1].toStdString();
        EXPECT_TRUE(answer != AnswerYes || questions[2].contains(server.url("x").toString())) << questions.last().toStdString();
        // After a yes nothing is hidden any longer, and the server was asked exactly once. After a
        // no the entry is still there, and the server has heard nothing.
        EXPECT_EQ(answer == AnswerYes ? 0u : 1u, KImgDownLoadMgr::hiddenPictures(opened).size());
        EXPECT_EQ(answer == AnswerYes ? 1 : 0, server.asked.size());
        opened->Close(VARIANT_FALSE);
        prepareTestAnswers({});
    }
}

TEST(HostileFiles, ofStrangersCostLittle)
{
    // Real files of this kind aren't kept with the tests but in a folder that the environment
    // names.
    const QDir folder(qEnvironmentVariable("VYN_SAMPLES") + QStringLiteral("/hostile"));
    // An unset variable would make the path "/hostile", so the variable is checked as well as the
    // folder.
    if (!qEnvironmentVariableIsSet("VYN_SAMPLES") || !folder.exists())
        GTEST_SKIP() << "VYN_SAMPLES names no folder with such files";
    const QTemporaryDir previews;
    // Takes the files directly in the folder, not those in folders below it.
    for (const QFileInfo &file : folder.entryInfoList(QDir::Files)) {
        EXPECT_EQ("", harm(file.filePath())) << file.fileName().toStdString();
        const double before = secondsOf(RUSAGE_CHILDREN);
        // The program itself makes a preview of each file, after deckcheck has read it. execute()
        // returns only when the child has ended, so its time is in the sum when the next line
        // reads it. Its exit code isn't looked at: a file may be refused, but soon.
        QProcess::execute(QCoreApplication::applicationDirPath() + QStringLiteral("/vyn"), { "--preview", file.filePath(), previews.filePath("slide.png"), "256" });
        EXPECT_LT(secondsOf(RUSAGE_CHILDREN) - before, mostSeconds()) << file.fileName().toStdString();
    }
}

#include "hostile_files_test.moc"
