// Ready-made equations, their structures and symbols, each drawn as it will look.
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_command.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/keys.h"
#include "core/app/window/main_window.h"
#include "core/layer/command_ids.h"
#include "core/maths/math_linear.h"
#include "core/maths/math_symbols.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/maths/equations.h"
#include "vyn/ui/ribbon/insert/symbol_gallery.h"

#include <QCoreApplication>
#include <QPainter>

using namespace omath;

namespace {

// One equation, shrunk to fit its cell. It is laid out when first drawn and the layout is kept, so
// items that nobody scrolls to cost nothing but their text.
class EquationItem : public KGalleryModelAbstractItem {
public:
    EquationItem(KGalleryAbstractModel *model, const Template &equation, bool isWide)
        : KGalleryModelAbstractItem(model)
        , m_line(equation.line)
        , m_isWide(isWide)
    {
        // The template's name is itself the source text that the translation is looked up by.
        const QString name = QCoreApplication::translate("Equations", equation.name.toUtf8().constData());
        setText(name);
        setDetail(name);
    }
    const QString &line() const { return m_line; }
    QSize sizeHint(ViewType) const override { return m_isWide ? QSize(px(430), px(76)) : QSize(px(78), px(64)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QColor color = KAppSkin::instance()->colors().text;
        if (!m_layout) {
            const zav::KPropertyBagRef format(getDefaultTextPropTable());
            m_layout = layOut(buildUp(m_line, format), px(m_isWide ? 18 : 20), color, true);
        }
        painter->save();
        // Wide items give the top 16 units of this room to the name, and the equation gets what is
        // left below; narrow ones have the whole room for the equation.
        QRectF room = QRectF(rect).adjusted(px(6), px(4), -px(6), -px(4));
        if (m_isWide) {
            QRectF title = room;
            title.setHeight(px(16));
            painter->setPen(color);
            painter->drawText(title, Qt::AlignLeft | Qt::AlignVCenter, text());
            room.setTop(title.bottom());
        }
        const MathBox box = m_layout->box(0);
        const double height = box.ascent + box.descent;
        // Small equations keep their size, large ones shrink evenly. A box of 200 by 40 in a room
        // of 66 by 56 gives min(0.33, 1.4), so 0.33. The lower bound of 1.0 keeps an empty box
        // from dividing by zero.
        const double scale = qMin(1.0, qMin(room.width() / qMax(box.width, 1.0), room.height() / qMax(height, 1.0)));
        const double left = m_isWide ? room.left() : room.center().x() - box.width * scale / 2;
        // The painter's origin becomes the baseline, not the top of the box. With ascent 30,
        // descent 10 and scale 1 it lies 10 below the centre, so the ink reaches from 20 above to
        // 20 below.
        painter->translate(left, room.center().y() + (box.ascent - box.descent) * scale / 2);
        // Scaling comes after the shift; the other way round the shift would be scaled as well.
        painter->scale(scale, scale);
        MathPaintContext context;
        context.color = color.rgba();
        m_layout->paint(painter, {}, 0, context);
        painter->restore();
    }

private:
    QString m_line;
    bool m_isWide;
    std::unique_ptr<IMathLayout> m_layout;
};

class EquationGallery : public KxGalleryCommand {
public:
    using KxGalleryCommand::KxGalleryCommand;

protected:
    // Builds a fresh model and makes it the data source, so a second call replaces the first list
    // instead of adding to it.
    void fill(const QVector<TemplateGroup> &groups, bool isWide)
    {
        auto *model = new KGalleryAbstractModel(nullptr, this);
        model->setColumns(isWide ? 1 : 4);
        for (const TemplateGroup &group : groups) {
            model->addHeader(QCoreApplication::translate("Equations", group.name.toUtf8().constData()));
            for (const Template &one : group.templates)
                model->addElement(new EquationItem(model, one, isWide));
        }
        model->setDirty(false);
        setDataSource(model);
    }
    void onIndexClicked(int index) override
    {
        // Null for an element that isn't an equation; such a click does nothing.
        const auto *item = dynamic_cast<const EquationItem *>(dataSource()->element(index));
        KxMainWindow *window = mainWindow();
        if (!item)
            return;
        // The window is optional: without one the equation is still sent off.
        if (window)
            returnKeys(window);
        // The call holds the address of this value, so it has to outlive runCommand.
        CommandValue line(item->line());
        runCommand(CommandCall::here(CmdEquationInsertEquation, &line));
    }
};

class KxVynOMathEquationGalleryCommand : public EquationGallery {
public:
    KxVynOMathEquationGalleryCommand(QObject *host, QObject *parent)
        : EquationGallery(host, parent)
    {
        // The ready-made equations depend on no property, so the list can be filled right here.
        fill(equationTemplates(), true);
    }
    void update() override { setEnabled(equations::canInsert()); }
    // The button itself sends a different command from its items and passes no line.
    void onTriggered() override { runCommand(CommandCall::here(CmdEquationInsertNew)); }
};

/// One group of structures; the description says which.
class KxVynOMathStructureGalleryCommand : public EquationGallery {
public:
    using EquationGallery::EquationGallery;
    void update() override
    {
        // Filled at the first update, not in the constructor, because a property can be set on the
        // command only once it exists.
        if (!dataSource()) {
            // Groups are told apart by their icon, which doesn't change with the language as the
            // shown name does. If none matches, there is still no data source and the next update
            // searches again.
            for (const TemplateGroup &group : structureTemplates()) {
                if (group.icon == property("group").toString())
                    fill({ group }, false);
            }
        }
        setEnabled(equations::canInsert());
    }
};

class MathSymbolItem : public KGalleryModelAbstractItem {
public:
    MathSymbolItem(KGalleryAbstractModel *model, uint32_t character)
        : KGalleryModelAbstractItem(model)
    {
        // Mathematical letters such as U+1D400 don't fit into one QChar, so the character comes as
        // UCS-4 and may become two units of text.
        setText(QString::fromUcs4(&character, 1));
        // A character without an entry gives an empty name, and the detail then falls back to the
        // sign itself.
        const QString name = symbolTable().nameOf.value(character);
        setDetail(name.isEmpty() ? text() : QLatin1Char('\\') + name); // how to type it
    }
    QSize sizeHint(ViewType type) const override { return type.number == ViewType::Inline ? QSize(px(26), px(24)) : QSize(px(32), px(32)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        painter->save();
        QFont font(QStringLiteral("TeX Gyre Termes Math"));
        font.setPixelSize(px(16));
        painter->setFont(font);
        painter->setPen(KAppSkin::instance()->colors().text);
        // The font leaves room for the highest brackets around each line.
        const QRectF ink = QFontMetricsF(font).tightBoundingRect(text());
        // The point given to drawText is the start of the baseline, and the ink is measured from
        // there. Ink from -10 to 2 has its centre at -4, so the baseline goes 4 below the middle
        // of the cell.
        painter->drawText(QRectF(rect).center() - ink.center(), text());
        painter->restore();
    }
};

class KxVynOMathSymbolGalleryCommand : public SymbolGalleryCommand {
public:
    KxVynOMathSymbolGalleryCommand(QObject *host, QObject *parent)
        : SymbolGalleryCommand(host, parent)
    {
        auto *model = new KGalleryAbstractModel(nullptr, this);
        model->setColumns(12);
        for (const SymbolGroup &group : symbolTable().groups) {
            model->addHeader(QCoreApplication::translate("Equations", group.name.toUtf8().constData()));
            for (const uint32_t character : group.characters)
                model->addElement(new MathSymbolItem(model, character));
        }
        model->setDirty(false);
        setDataSource(model);
    }
    // A symbol goes into text, so unlike the equation galleries this one needs text that is being
    // edited.
    void update() override { setEnabled(selection::editedText() && selection::mayChange()); }
};

// These constants register the classes under their quoted names when the program's static objects
// are set up; nothing else here refers to them.
const KCommandRegistration<KxVynOMathEquationGalleryCommand, KxMainWindow> equation(u"KxVynOMathEquationGalleryCommand");
const KCommandRegistration<KxVynOMathStructureGalleryCommand, KxMainWindow> structure(u"KxVynOMathStructureGalleryCommand");
const KCommandRegistration<KxVynOMathSymbolGalleryCommand, KxMainWindow> symbol(u"KxVynOMathSymbolGalleryCommand");

}
