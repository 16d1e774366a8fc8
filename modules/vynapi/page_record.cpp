#include "modules/vynapi/page_record.h"

#include "core/api/enums.h"
#include "modules/vynapi/api_dispatch.h"
#include "modules/vynapi/macro_writer.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/application/windows/document/selection.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"

#include <algorithm>

namespace script {

static double number(IUnknown *object, const char *property)
{
    KVariant value = read(object, property);
    return SUCCEEDED(VariantChangeType(&value, &value, 0, VT_R8)) ? value.dblVal : 0;
}

static IUnknown *objectOf(const KVariant &value)
{
    return value.vt == VT_UNKNOWN ? value.punkVal : nullptr;
}

static PageRecord::Color colorOf(IUnknown *owner, const char *property, const QString &name)
{
    enum Kind { Rgb = 1, OfTheme };
    const KVariant color = read(owner, property);
    const auto say = [&](const char *member) {
        return QStringLiteral("%1.%2.%3 = %4").arg(name, QLatin1String(property), QLatin1String(member), literal(read(objectOf(color), member)));
    };
    switch (int(number(objectOf(color), "Type"))) {
    case Rgb:
        return { say("RGB") };
    case OfTheme:
        return number(objectOf(color), "Brightness") ? PageRecord::Color { say("ObjectThemeColor"), say("Brightness") }
                                                     : PageRecord::Color { say("ObjectThemeColor") };
    default:
        return {};
    }
}

/// part: "Fill" or "Line"
static PageRecord::Color colorOfShape(IUnknown *shape, const char *part)
{
    constexpr int Solid = 1;
    const KVariant format = read(shape, part);
    const QString name = QLatin1Char('.') + QLatin1String(part);
    if (!objectOf(format) || number(objectOf(format), "Type") > Solid)
        return {};
    return number(objectOf(format), "Visible") ? colorOf(objectOf(format), "ForeColor", name)
                                               : PageRecord::Color { name + QLatin1String(".Visible = 0") };
}

static QVector<PageRecord::Letters> lettersOf(IUnknown *shape)
{
    QVector<PageRecord::Letters> letters;
    const KVariant frame = read(shape, "TextFrame2"), range = read(objectOf(frame), "TextRange");
    if (!objectOf(range))
        return letters;
    const Outcome runs = access(objectOf(range), QStringLiteral("Runs"), Access::Call, {});
    for (int i = 1, count = int(number(objectOf(runs.value), "Count")); i <= count; ++i) {
        const Outcome run = access(objectOf(runs.value), QStringLiteral("Item"), Access::Call, { KVariant(int32_t(i)) });
        const KVariant font = read(objectOf(run.value), "Font"), fill = read(objectOf(font), "Fill");
        const PageRecord::Letters own { int(number(objectOf(run.value), "Start")), int(number(objectOf(run.value), "Length")),
            colorOf(objectOf(fill), "ForeColor", QStringLiteral(".Font.Fill")), colorOf(objectOf(font), "Highlight", QStringLiteral(".Font")) };
        if (!letters.isEmpty() && letters.last().color == own.color && letters.last().highlight == own.highlight)
            letters.last().length = own.start + own.length - letters.last().start;
        else
            letters.append(own);
    }
    return letters;
}

PageRecord PageRecord::now()
{
    PageRecord record;
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    if (!presentation || !presentation->coreDocument())
        return record;
    const auto idOf = [](ISlide *slide) {
        int id = 0;
        slide->getSlideId(&id);
        return id;
    };
    ISlides *slides = presentation->coreDocument()->slides();
    for (int i = 0; ISlide *slide = slides->item(i); ++i)
        record.slides.append(idOf(slide));

    auto *window = dynamic_cast<KVDocumentWindow *>(presentation->GetActiveDocumentWindow());
    zbase::tv_stdptr<ISlide> shown;
    if (!window || window->selection()->GetDisplayedSlide(shown.put()) != S_OK)
        return record;
    record.shown = idOf(shown.get());
    zbase::tv_stdptr<vynoldapi::Slides> all;
    presentation->get_Slides(all.put());
    const QString page = QStringLiteral("deck.Slides(%1)").arg(record.slides.indexOf(record.shown) + 1);
    const Outcome slide = access(all.get(), QStringLiteral("Item"), Access::Call, { KVariant(int32_t(record.slides.indexOf(record.shown) + 1)) });
    const KVariant shapes = read(objectOf(slide.value), "Shapes");
    for (int i = 1, count = int(number(objectOf(shapes), "Count")); i <= count; ++i) {
        const Outcome item = access(objectOf(shapes), QStringLiteral("Item"), Access::Call, { KVariant(int32_t(i)) });
        IUnknown *object = objectOf(item.value);
        Shape shape;
        shape.id = int(number(object, "Id"));
        shape.number = i;
        shape.type = int(number(object, "AutoShapeType"));
        shape.left = number(object, "Left");
        shape.top = number(object, "Top");
        shape.width = number(object, "Width");
        shape.height = number(object, "Height");
        shape.rotation = number(object, "Rotation");
        shape.path = shapePath(page, objectOf(shapes), i);
        const KVariant frame = read(object, "TextFrame");
        if (number(objectOf(frame), "HasText")) { // else asking would make one
            const KVariant range = read(objectOf(frame), "TextRange");
            shape.text = read(objectOf(range), "Text").toQString();
            shape.letters = lettersOf(object);
        }
        shape.fill = colorOfShape(object, "Fill");
        shape.line = colorOfShape(object, "Line");
        record.shapes.append(shape);
    }
    return record;
}

/// People drag one slide, or some together.
static void addMoves(QVector<int> slides, const QVector<int> &wanted, QStringList *lines)
{
    const auto move = [&](int from, int to) {
        lines->append(QStringLiteral("deck.Slides(%1).MoveTo(%2)").arg(from + 1).arg(to + 1));
        slides.move(from, to);
    };
    for (int i = 0; i < slides.size(); ++i) {
        if (slides[i] == wanted[i])
            continue;
        QVector<int> down = slides;
        const int to = wanted.indexOf(slides[i]);
        down.move(i, to);
        down == wanted ? move(i, to) : move(slides.indexOf(wanted[i]), i);
    }
}

static QString textChange(const PageRecord::Shape &before, const PageRecord::Shape &after)
{
    const QString range = after.path + QStringLiteral(".TextFrame.TextRange");
    const QString &old = before.text, &now = after.text;
    if (old.isEmpty() || now.isEmpty())
        return QStringLiteral("%1.Text = %2").arg(range, literal(now));
    const int shorter = std::min(old.size(), now.size());
    int begin = 0, end = 0;
    while (begin < shorter && old[begin] == now[begin])
        ++begin;
    while (end < shorter - begin && old[old.size() - 1 - end] == now[now.size() - 1 - end])
        ++end;
    const int gone = old.size() - begin - end;
    const QString come = now.mid(begin, now.size() - begin - end);
    if (begin == old.size())
        return QStringLiteral("%1.InsertAfter(%2)").arg(range, literal(come));
    if (!gone)
        return QStringLiteral("%1.Characters(%2, 1).InsertBefore(%3)").arg(range).arg(begin + 1).arg(literal(come));
    return QStringLiteral("%1.Characters(%2, %3).Text = %4").arg(range).arg(begin + 1).arg(gone).arg(literal(come));
}

static QStringList colorChanges(const PageRecord::Shape &before, const PageRecord::Shape &after)
{
    QStringList lines;
    const auto say = [&lines](const QString &path, const PageRecord::Color &color) {
        for (const QString &statement : color)
            lines.append(path + statement);
    };
    if (before.fill != after.fill)
        say(after.path, after.fill);
    if (before.line != after.line)
        say(after.path, after.line);
    if (before.text != after.text)
        return lines;
    for (const PageRecord::Letters &now : after.letters) {
        const QString part = after.letters.size() == 1 ? QString() : QStringLiteral(".Characters(%1, %2)").arg(now.start).arg(now.length);
        const QString path = after.path + QLatin1String(".TextFrame2.TextRange") + part;
        for (const auto member : { &PageRecord::Letters::color, &PageRecord::Letters::highlight }) {
            const bool isNew = std::any_of(before.letters.begin(), before.letters.end(), [&](const PageRecord::Letters &old) {
                return old.start < now.start + now.length && now.start < old.start + old.length && old.*member != now.*member;
            });
            if (isNew)
                say(path, now.*member);
        }
    }
    return lines;
}

QStringList differences(const PageRecord &before, const PageRecord &after)
{
    QStringList lines;
    if (before.slides != after.slides) {
        if (std::is_permutation(before.slides.begin(), before.slides.end(), after.slides.begin(), after.slides.end()))
            addMoves(before.slides, after.slides, &lines);
        for (int i = before.slides.size(); i-- > 0;) {
            if (!after.slides.contains(before.slides[i]))
                lines.append(QStringLiteral("deck.Slides(%1).Delete()").arg(i + 1));
        }
        for (int i = 0; i < after.slides.size(); ++i) {
            if (!before.slides.contains(after.slides[i]))
                lines.append(QStringLiteral("deck.Slides.Add(%1, vyLayoutText)").arg(i + 1));
        }
    }
    if (before.shown != after.shown)
        return lines;
    const auto find = [](const PageRecord &record, int id) {
        return std::find_if(record.shapes.begin(), record.shapes.end(), [id](const PageRecord::Shape &shape) { return shape.id == id; });
    };
    for (int i = before.shapes.size(); i-- > 0;) {
        if (find(after, before.shapes[i].id) == after.shapes.end())
            lines.append(before.shapes[i].path + QStringLiteral(".Delete()"));
    }
    for (const PageRecord::Shape &shape : after.shapes) {
        const auto old = find(before, shape.id);
        const auto say = [&](double was, double is, const char *property) {
            constexpr double Same = 0.05; // points
            if (std::abs(was - is) > Same)
                lines.append(QStringLiteral("%1.%2 = %3").arg(shape.path, QLatin1String(property), QString::number(is, 'g', 7)));
        };
        PageRecord::Shape was = old == before.shapes.end() ? shape : *old;
        if (old == before.shapes.end()) {
            const QString page = shape.path.left(shape.path.lastIndexOf(QLatin1Char('(')));
            lines.append(QStringLiteral("%1.AddShape(%2, %3, %4, %5, %6)").arg(page).arg(qMax(1, shape.type))
                             .arg(shape.left).arg(shape.top).arg(shape.width).arg(shape.height));
            was.rotation = 0;
            was.text.clear();
        }
        // The turn first: it says where left and top are.
        say(was.rotation, shape.rotation, "Rotation");
        say(was.width, shape.width, "Width");
        say(was.height, shape.height, "Height");
        say(was.left, shape.left, "Left");
        say(was.top, shape.top, "Top");
        if (was.text != shape.text)
            lines.append(textChange(was, shape));
        lines += colorChanges(was, shape);
    }
    return lines;
}

}
