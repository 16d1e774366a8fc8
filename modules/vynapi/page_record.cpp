#include "modules/vynapi/page_record.h"

#include "core/api/enums.h"
#include "modules/vynapi/api_dispatch.h"
#include "modules/vynapi/macro_writer.h"
#include "vyn/api/interfaces/slides.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/template_pool.h"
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

/// Members of a format that galleries and panes set at once.
struct Look {
    const char *format, *members;
    bool isSwitched; ///< the first member says with 0 that there is nothing else
};

constexpr Look kOfShapes[] = {
    { "Line", "Visible Weight DashStyle Style", true },
    { "Line", "BeginArrowheadStyle BeginArrowheadLength BeginArrowheadWidth", false },
    { "Line", "EndArrowheadStyle EndArrowheadLength EndArrowheadWidth", false },
    { "Shadow", "Visible Style ForeColor Transparency Size Blur OffsetX OffsetY", true },
    { "Glow", "Radius Color Transparency", true },
    { "SoftEdge", "Radius", true },
    { "Reflection", "Type Transparency Size Offset Blur", true },
    { "TextFrame2", "WarpFormat", false },
};

constexpr Look kOfLetters[] = {
    { "Line", "Visible ForeColor Weight DashStyle", true },
    { "ShadowFormat", "Visible Style ForeColor Transparency Size Blur OffsetX OffsetY", true },
    { "Glow", "Radius Color Transparency", true },
    { "Reflection", "Type Transparency Size Offset Blur", true },
};

constexpr Look kOfSlides[] = { { "SlideShowTransition", "EntryEffect Duration AdvanceOnClick AdvanceOnTime AdvanceTime", false } };

template <size_t Count> static PageRecord::Looks looksOf(IUnknown *owner, const QString &name, const Look (&all)[Count])
{
    PageRecord::Looks looks;
    for (const Look &look : all) {
        QVector<QStringList> members;
        const KVariant format = read(owner, look.format);
        const QString path = name + QLatin1Char('.') + QLatin1String(look.format);
        for (const QByteArray &member : QByteArray(look.members).split(' ')) {
            constexpr int Mixed = -2;
            const KVariant value = objectOf(format) ? read(objectOf(format), member.constData()) : KVariant();
            const double size = objectOf(value) || value.vt == VT_EMPTY ? 1 : number(objectOf(format), member.constData());
            const bool isKind = member.endsWith("Type") || member.endsWith("Style") || member.endsWith("Format");
            members.append(QStringList());
            if (objectOf(value))
                members.last() = colorOf(objectOf(format), member.constData(), path);
            else if (value.vt != VT_EMPTY && !(isKind && size == Mixed))
                members.last().append(QStringLiteral("%1.%2 = %3").arg(path, QLatin1String(member), literal(value)));
            if (look.isSwitched && members.size() == 1 && !size)
                break;
        }
        looks.append(members);
    }
    return looks;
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
            colorOf(objectOf(fill), "ForeColor", QStringLiteral(".Font.Fill")), colorOf(objectOf(font), "Highlight", QStringLiteral(".Font")),
            looksOf(objectOf(font), QStringLiteral(".Font"), kOfLetters) };
        if (!letters.isEmpty() && letters.last().color == own.color && letters.last().highlight == own.highlight
            && letters.last().looks == own.looks)
            letters.last().length = own.start + own.length - letters.last().start;
        else
            letters.append(own);
    }
    return letters;
}

static IUnknown *itemOf(const KVariant &list, int index, Outcome *held)
{
    *held = access(objectOf(list), QStringLiteral("Item"), Access::Call, { KVariant(int32_t(index)) });
    return objectOf(held->value);
}

static QVector<QStringList> cellsOf(const KVariant &table)
{
    constexpr int Most = 400; // reading more takes too long after each step
    const KVariant rows = read(objectOf(table), "Rows"), columns = read(objectOf(table), "Columns");
    const int height = int(number(objectOf(rows), "Count")), width = int(number(objectOf(columns), "Count"));
    QVector<QStringList> cells;
    for (int row = 1; row <= height && height * width <= Most; ++row) {
        cells.append(QStringList());
        for (int column = 1; column <= width; ++column) {
            const Outcome cell = access(objectOf(table), QStringLiteral("Cell"), Access::Call, { KVariant(int32_t(row)), KVariant(int32_t(column)) });
            const KVariant frame = read(objectOf(cell.value), "TextFrame"), range = read(objectOf(frame), "TextRange");
            cells.last().append(read(objectOf(range), "Text").toQString());
        }
    }
    return cells;
}

/// How one like it comes onto a page. Files behind pictures aren't known: there is a frame in their place.
static QString makerOf(IUnknown *shape, const PageRecord::Shape &known)
{
    enum Kind { TextBox = 17 };
    if (!known.cells.isEmpty())
        return QStringLiteral("AddTable(%1, %2, ").arg(known.cells.size()).arg(known.cells.first().size());
    if (number(shape, "HasChart"))
        return QStringLiteral("AddChart(%1, ").arg(int(number(objectOf(read(shape, "Chart")), "ChartType")));
    if (number(shape, "HasSmartArt")) {
        const KVariant diagram = read(shape, "SmartArt"), layout = read(objectOf(diagram), "Layout");
        return QStringLiteral("AddSmartArt(%1, ").arg(literal(read(objectOf(layout), "Id")));
    }
    return int(number(shape, "Type")) == TextBox ? QStringLiteral("AddTextbox(1, ")
                                                 : QStringLiteral("AddShape(%1, ").arg(qMax(1, int(number(shape, "AutoShapeType"))));
}

static QStringList effectsOf(IUnknown *slide, const QString &page, IUnknown *shapes)
{
    QStringList effects;
    const KVariant line = read(slide, "TimeLine"), sequence = read(objectOf(line), "MainSequence");
    for (int i = 1, count = int(number(objectOf(sequence), "Count")); i <= count; ++i) {
        Outcome held;
        IUnknown *effect = itemOf(sequence, i, &held);
        const KVariant shape = read(effect, "Shape"), timing = read(effect, "Timing");
        effects.append(QStringLiteral("%1, %2, 0, %3, %4")
                .arg(shapePath(page, shapes, int(number(objectOf(shape), "ZOrderPosition"))))
                .arg(int(number(effect, "EffectType"))).arg(int(number(objectOf(timing), "TriggerType"))).arg(int(number(effect, "Exit"))));
    }
    return effects;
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
    zbase::tv_stdptr<vynoldapi::Slides> all;
    presentation->get_Slides(all.put());
    for (int i = 1; i <= record.slides.size(); ++i) {
        Outcome held;
        IUnknown *slide = itemOf(KVariant(static_cast<IUnknown *>(all.get())), i, &held);
        record.looks.append({ read(objectOf(read(slide, "Design")), "Name").toQString(), looksOf(slide, {}, kOfSlides) });
    }

    auto *window = dynamic_cast<KVDocumentWindow *>(presentation->GetActiveDocumentWindow());
    zbase::tv_stdptr<ISlide> shown;
    if (!window || window->selection()->GetDisplayedSlide(shown.put()) != S_OK)
        return record;
    record.shown = idOf(shown.get());
    const QString page = QStringLiteral("deck.Slides(%1)").arg(record.slides.indexOf(record.shown) + 1);
    const Outcome slide = access(all.get(), QStringLiteral("Item"), Access::Call, { KVariant(int32_t(record.slides.indexOf(record.shown) + 1)) });
    const KVariant shapes = read(objectOf(slide.value), "Shapes");
    for (int i = 1, count = int(number(objectOf(shapes), "Count")); i <= count; ++i) {
        const Outcome item = access(objectOf(shapes), QStringLiteral("Item"), Access::Call, { KVariant(int32_t(i)) });
        IUnknown *object = objectOf(item.value);
        Shape shape;
        shape.id = int(number(object, "Id"));
        shape.number = i;
        shape.left = number(object, "Left");
        shape.top = number(object, "Top");
        shape.width = number(object, "Width");
        shape.height = number(object, "Height");
        shape.rotation = number(object, "Rotation");
        shape.path = shapePath(page, objectOf(shapes), i);
        const bool isTable = number(object, "HasTable");
        if (isTable)
            shape.cells = cellsOf(read(object, "Table"));
        shape.maker = makerOf(object, shape);
        const KVariant frame = read(object, "TextFrame");
        if (!isTable && number(objectOf(frame), "HasText")) { // else asking would make one
            const KVariant range = read(objectOf(frame), "TextRange");
            shape.text = read(objectOf(range), "Text").toQString();
            shape.letters = lettersOf(object);
        }
        shape.fill = colorOfShape(object, "Fill");
        shape.line = colorOfShape(object, "Line");
        shape.looks = looksOf(object, {}, kOfShapes);
        record.shapes.append(shape);
    }
    record.effects = effectsOf(objectOf(slide.value), page, objectOf(shapes));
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

static QStringList formatChanges(const PageRecord::Shape &before, const PageRecord::Shape &after)
{
    QStringList lines;
    const auto say = [&lines](const QString &path, const PageRecord::Color &color) {
        for (const QString &statement : color) {
            if (!lines.contains(path + statement))
                lines.append(path + statement);
        }
    };
    if (before.fill != after.fill)
        say(after.path, after.fill);
    if (before.line != after.line)
        say(after.path, after.line);
    // What is new gets all that it consists of.
    const auto sayLooks = [&say](const QString &path, const PageRecord::Looks &looks, auto &&differs) {
        for (int i = 0; i < looks.size(); ++i) {
            for (int member = 0; member < looks[i].size(); ++member) {
                if (differs(i, 0) || differs(i, member))
                    say(path, looks[i][member]);
            }
        }
    };
    const auto memberOf = [](const PageRecord::Looks &looks, int i, int member) { return looks.value(i).value(member); };
    sayLooks(after.path, after.looks,
        [&](int i, int member) { return memberOf(before.looks, i, member) != memberOf(after.looks, i, member); });
    if (before.text != after.text)
        return lines;
    for (const PageRecord::Letters &now : after.letters) {
        const QString part = after.letters.size() == 1 ? QString() : QStringLiteral(".Characters(%1, %2)").arg(now.start).arg(now.length);
        const QString path = after.path + QLatin1String(".TextFrame2.TextRange") + part;
        const auto isNew = [&](auto &&part) {
            return std::any_of(before.letters.begin(), before.letters.end(), [&](const PageRecord::Letters &old) {
                return old.start < now.start + now.length && now.start < old.start + old.length && part(old) != part(now);
            });
        };
        for (const auto member : { &PageRecord::Letters::color, &PageRecord::Letters::highlight }) {
            if (isNew([member](const PageRecord::Letters &letters) { return letters.*member; }))
                say(path, now.*member);
        }
        sayLooks(path, now.looks, [&](int i, int member) {
            return isNew([&](const PageRecord::Letters &letters) { return memberOf(letters.looks, i, member); });
        });
    }
    return lines;
}

/// As the gallery offers it; empty when its file isn't known.
static QString templateCalled(const QString &design)
{
    for (const KVDesignTemplate *offered : KVDesignTemplatePool::instance().available()) {
        if (offered->name() == design)
            return offered->path();
    }
    return {};
}

/// Designs and transitions.
static QStringList slideChanges(const PageRecord &before, const PageRecord &after)
{
    QStringList lines, designs;
    for (int i = 0; i < after.looks.size(); ++i) {
        const int old = before.slides.indexOf(after.slides[i]);
        if (old < 0)
            continue;
        const PageRecord::Slide &was = before.looks[old], &now = after.looks[i];
        const QString path = QStringLiteral("deck.Slides(%1)").arg(i + 1);
        const bool isKnown = std::any_of(before.looks.begin(), before.looks.end(), [&](const PageRecord::Slide &slide) { return slide.design == now.design; });
        if (was.design != now.design && isKnown)
            designs.append(QStringLiteral("%1.Design = deck.Designs(%2)").arg(path, literal(now.design)));
        else if (const QString file = was.design != now.design ? templateCalled(now.design) : QString(); !file.isEmpty())
            designs.append(QStringLiteral("%1.ApplyTemplate(%2)").arg(path, literal(file)));
        const auto &transition = now.transition.first(), &former = was.transition.first();
        for (int member = 0; member < transition.size(); ++member) {
            for (const QString &statement : transition[member]) {
                if (transition[0] != former.value(0) || transition[member] != former.value(member))
                    lines.append(path + statement);
            }
        }
    }
    // All slides get it at once.
    constexpr const char *Call = ".ApplyTemplate(";
    if (designs.size() == after.slides.size() && designs.filter(QLatin1String(Call)).size() == designs.size())
        designs = QStringList { QLatin1String("deck") + designs.first().mid(designs.first().indexOf(QLatin1String(Call))) };
    return designs + lines;
}

/// From the first to the last one that differs.
static QStringList effectChanges(const PageRecord &before, const PageRecord &after)
{
    const QString sequence = QStringLiteral("deck.Slides(%1).TimeLine.MainSequence").arg(after.slides.indexOf(after.shown) + 1);
    const int shorter = std::min(before.effects.size(), after.effects.size());
    int same = 0, rest = 0;
    while (same < shorter && before.effects[same] == after.effects[same])
        ++same;
    while (rest < shorter - same && before.effects[before.effects.size() - 1 - rest] == after.effects[after.effects.size() - 1 - rest])
        ++rest;
    QStringList lines;
    for (int i = before.effects.size() - rest; i > same; --i)
        lines.append(QStringLiteral("%1(%2).Delete()").arg(sequence).arg(i));
    for (int i = same; i < after.effects.size() - rest; ++i)
        lines.append(QStringLiteral("%1.AddEffect(%2%3)").arg(sequence, after.effects[i], rest ? QStringLiteral(", %1").arg(i + 1) : QString()));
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
    lines += slideChanges(before, after);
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
            lines.append(QStringLiteral("%1.%2%3, %4, %5, %6)").arg(page, shape.maker)
                             .arg(shape.left).arg(shape.top).arg(shape.width).arg(shape.height));
            was.cells = QVector<QStringList>(shape.cells.size(), shape.cells.isEmpty() ? QStringList() : QVector<QString>(shape.cells.first().size()).toList());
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
        lines += formatChanges(was, shape);
        for (int row = 0; row < shape.cells.size() && was.cells.size() == shape.cells.size(); ++row) {
            for (int column = 0; column < shape.cells[row].size() && was.cells[row].size() == shape.cells[row].size(); ++column) {
                if (was.cells[row][column] != shape.cells[row][column])
                    lines.append(QStringLiteral("%1.Table.Cell(%2, %3).Shape.TextFrame.TextRange.Text = %4")
                            .arg(shape.path).arg(row + 1).arg(column + 1).arg(literal(shape.cells[row][column])));
            }
        }
    }
    return lines + effectChanges(before, after);
}

}
