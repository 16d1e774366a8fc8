/*
 * Offers text boxes to insert, first a default one of each kind in one direction, then those that
 * people kept. The model builds its items from TextBoxDataMgr in prepareItems, and an item copies
 * the font, colour and direction of its box at that time, so later changes show only after the
 * model is made dirty and fetched again. A click on a sample, like an entry of its menu, becomes a
 * command that gets its box through WhichTextBox. Default and kept boxes are counted separately,
 * so an index means nothing without knowing which of the two is meant.
 */
#include "vyn/ui/galleries/text/text_box_gallery.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/message_box.h"
#include "core/app/gallery/colors.h"
#include "core/app/popup/toast.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/shape.h"
#include "core/layer/command_ids.h"
#include "core/runtime/name_list.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "vyn/application/text_boxes/text_box_data.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/insert/text_boxes.h"

#include <QPainter>
#include <QTimer>

namespace {

const KCommandRegistration<KxGallerySpecialTextBoxCommand, KxMainWindow> gallery(u"KxGallerySpecialTextBoxCommand");

/// Tells a command which text box is meant, and a second number: to insert one, whether it is a default one; for its menu, a
/// TextBoxAction.
class WhichTextBox : public zbase::KFakeUnknown<IDataPump> {
public:
    WhichTextBox(int index, int value)
        : m_index(index)
        , m_value(value)
    {
    }
    // The upper 16 bits of the code say what is asked for: StateIndex gets the index, anything
    // else the second number. Both users keep this object on the stack, so it is there only while
    // runCommand runs.
    HRESULT Get(const GUID *, ULONG code, void *, void *out) override
    {
        return answerNumber(code, code >> 16 == StateIndex ? m_index : m_value, out);
    }

private:
    const int m_index, m_value;
};

// Gives free functions such as addMenu the translation context in which the QT_TRANSLATE_NOOP
// texts below are marked. With another context those texts would not be found.
QString tr(const char *text) { return KxGallerySpecialTextBoxCommand::tr(text); }

/// A stretch of letters that are written with the same font.
struct TextRun {
    QString text;
    QFont font;
    // Stays 0 until drawSampleText has collected all runs and measures them.
    int width;
};

bool isWideScriptChar(QChar letter)
{
    // Looks at single UTF-16 units: U+4E2D is wide, "A" is not. Curly quotes lie in 0x2000 to
    // 0x2BFF and count as wide. The halves of a surrogate pair, 0xD800 to 0xDFFF, are both outside
    // the ranges, so a pair is never split between two fonts.
    const ushort code = letter.unicode();
    return (code >= 0x1100 && code <= 0x11FF) || (code >= 0x2000 && code <= 0x2BFF) || (code >= 0x2E80 && code <= 0xA4CF)
        || (code >= 0xAC00 && code <= 0xD7AF) || code >= 0xEF00;
}

/// The name as the text box will show it.
class KxSpecialTextBoxGalleryModelItem : public KGalleryModelAbstractItem {
public:
    KxSpecialTextBoxGalleryModelItem(KGalleryAbstractModel *model, drawing::AbstractShape *box, int index, const QString &name, bool isCustom)
        : KGalleryModelAbstractItem(model)
        , index(index)
        , isCustom(isCustom)
    {
        setText(name);
        setHSpace(px(8));
        setVSpace(px(8));
        zbase::tv_stdptr<KTextFontBase> font;
        AbstractTextStream *text = box->textFrame() ? box->textFrame()->ensureTextStream() : nullptr;
        // Without text or font the item still has its name and can be chosen; it is then painted
        // with the plain defaults of the members and has no detail text.
        if (!text || FAILED(text->GetCurTextFont(0, font.put(), nullptr)))
            return;
        zbase::tv_bstr latin, asian;
        int size = 0, isStruckOut = 0;
        font->GetName(latin.put(), IKTextFont::Latin);
        font->GetName(asian.put(), IKTextFont::Asian);
        font->GetSize(&size);
        font->GetStrikeThrough(&isStruckOut);
        m_latin = latin.toQString();
        m_asian = asian.toQString();
        // The size comes in twentieths of a point, and a point is 4/3 px at 96 dpi, hence the 15:
        // 360 is 18 points and gives 24 px. The bounds keep tiny text readable and huge text
        // within the sample.
        m_font.setPixelSize(qBound(px(8), px(size / 15), px(56)));
        m_font.setBold(font->GetPropA(Chp::Bold, nullptr));
        m_font.setItalic(font->GetPropA(Chp::Italic, nullptr));
        m_font.setUnderline(font->GetPropA(Chp::Underline, nullptr));
        m_font.setStrikeOut(isStruckOut);
        const drawing::Fill fill = font->GetTextFill();
        // Only a solid fill has one colour to take; text with another fill is shown in black.
        if (fill.type() == drawing::FillSolid)
            m_color = KThemeColorItem(fill.color()).toQColor();
        const drawing::TextVerticalType direction = box->textFrame()->verticalType();
        // Everything that is neither horizontal nor Turned270 is painted at 90 degrees, stacked
        // directions included.
        m_turn = direction == drawing::TextVerticalType::Horizontal ? 0 : direction == drawing::TextVerticalType::Turned270 ? 270 : 90;
        // Divides by 20. and not by 20, so that half points survive: 210 becomes 10.5. The Asian
        // font is named when there is one, else the Latin one.
        setDetail(QStringLiteral("%1\n%2%3  %4%5").arg(name, tr("Font:"), m_asian.isEmpty() ? m_latin : m_asian, tr("FontSize:")).arg(size / 20.));
    }
    QSize sizeHint(ViewType) const override { return { px(130), px(96) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const KSkinColors &colors = KAppSkin::instance()->colors();
        // The 22 px below the box hold the name. Of the 130 by 96 px from sizeHint, the box gets
        // 122 by 70.
        const QRect box = rect.adjusted(px(4), px(4), -px(4), -px(22));
        painter->save();
        painter->fillRect(box, KThemeColorItem(drawing::Color(drawing::Color::Background1)).toQColor()); // light words are for dark pages
        painter->setClipRect(box);
        painter->setPen(m_color);
        // The origin moves to the middle before the turn, so the text turns about the centre of
        // the box. restore() must come before the border and the name, or they would be turned and
        // clipped as well.
        painter->translate(box.center());
        painter->rotate(m_turn);
        // Turned text runs along the height of the box, so that is the room it has.
        drawSampleText(painter, m_turn ? box.height() : box.width());
        painter->restore();
        KDrawHelper::drawBorder(painter, box, colors.line);
        KDrawHelpFunc::drawColorText(painter, QRect(rect.left(), box.bottom() + px(2), rect.width(), px(18)), Qt::AlignCenter, text(), colors.text);
    }

    const int index;
    const bool isCustom;

private:
    /// Around the origin; what is too long begins at the edge.
    void drawSampleText(QPainter *painter, int room) const
    {
        QVector<TextRun> runs;
        int width = 0, ascent = 0, descent = 0;
        // A kept box shows the word "Text" in its style, since its own name already stands below
        // it.
        for (const QChar letter : isCustom ? tr("Text") : text()) {
            QFont font = m_font;
            font.setFamily(isWideScriptChar(letter) && !m_asian.isEmpty() ? m_asian : m_latin);
            // Neighbours with the same font share a run, so they are measured and drawn together.
            if (runs.isEmpty() || runs.last().font != font)
                runs.append({ {}, font, 0 });
            runs.last().text += letter;
        }
        // Needs a pass of its own: where the first run begins depends on the width of all of them.
        // Metrics are taken for the painter's device, so that they fit what is drawn there.
        for (TextRun &run : runs) {
            const QFontMetrics metrics(run.font, painter->device());
            width += run.width = metrics.horizontalAdvance(run.text);
            ascent = qMax(ascent, metrics.ascent());
            descent = qMax(descent, metrics.descent());
        }
        // With a room of 122, text 60 wide begins at -30 and is centred. Text 200 wide begins at 5
        // - 61 = -56, which is 5 px inside the left edge, and the clip cuts its end.
        int x = width < room ? -width / 2 : px(5) - room / 2;
        for (const TextRun &run : qAsConst(runs)) {
            painter->setFont(run.font);
            // drawText takes the baseline, not the top. With an ascent of 20 and a descent of 6 it
            // lies at 7, so the letters reach from -13 to 13 around the middle.
            painter->drawText(x, (ascent - descent) / 2, run.text);
            x += run.width;
        }
    }

    QFont m_font;
    QString m_latin, m_asian;
    QColor m_color = Qt::black;
    int m_turn = 0; ///< degrees
};

/// Shows the horizontal or the vertical ones.
class KxSpecialTextBoxTitleButton : public KGalleryModelAbstractItem {
public:
    KxSpecialTextBoxTitleButton(KxSpecialTextBoxGalleryModel *model, const QString &text, const QString &icon, bool isVertical)
        : KGalleryModelAbstractItem(model)
        , isVertical(isVertical)
    {
        setText(text);
        setIcon(KApplication::loadIcon(icon));
        setVSpace(px(4));
    }
    QSize sizeHint(ViewType) const override { return { QApplication::fontMetrics().horizontalAdvance(text()) + px(44), px(26) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const KSkinColors &colors = KAppSkin::instance()->colors();
        // The button asks the model each time it is painted and keeps no state of its own, so the
        // two buttons cannot disagree. The cast holds because the constructor takes no other kind
        // of model.
        const bool isOn = static_cast<KxSpecialTextBoxGalleryModel *>(model())->isVertical() == isVertical;
        KDrawHelper::drawIcon(painter, QRect(rect.left() + px(8), rect.center().y() - px(8) + 1, px(16), px(16)), icon());
        KDrawHelpFunc::drawColorText(painter, rect.adjusted(px(30), 0, 0, 0), Qt::AlignLeft | Qt::AlignVCenter, text(), isOn ? colors.accent : colors.text);
        if (isOn)
            painter->fillRect(QRect(rect.left() + px(8), rect.bottom() - px(1), rect.width() - px(16), px(2)), colors.accent);
    }

    const bool isVertical;
};

/// What people read of a TextBoxAction, in its order.
struct EntryTexts {
    const char *done, *caption, *message;
};
// Indexed by the value of a TextBoxAction, so rows must keep the order of that enumeration, and a
// new action needs a row here. The texts are only marked for translation; onTriggered translates
// them when it shows them.
constexpr EntryTexts kEntryTexts[] = {
    { QT_TRANSLATE_NOOP("KxGallerySpecialTextBoxCommand", "Set as default text box"),
        QT_TRANSLATE_NOOP("KxGallerySpecialTextBoxCommand", "Cannot set as default text box"),
        QT_TRANSLATE_NOOP("KxGallerySpecialTextBoxCommand", "Cannot set as default text box. Please exit the current Qiv and try again.") },
    { QT_TRANSLATE_NOOP("KxGallerySpecialTextBoxCommand", "Reset default styles successfully"),
        QT_TRANSLATE_NOOP("KxGallerySpecialTextBoxCommand", "Unable to reset"),
        QT_TRANSLATE_NOOP("KxGallerySpecialTextBoxCommand", "Unable to reset. Please exit the current Qiv and try again.") },
    { QT_TRANSLATE_NOOP("KxGallerySpecialTextBoxCommand", "Deletion succeeded"),
        QT_TRANSLATE_NOOP("KxGallerySpecialTextBoxCommand", "Cannot delete"),
        QT_TRANSLATE_NOOP("KxGallerySpecialTextBoxCommand", "Cannot delete. Please exit the current Qiv and try again.") },
};

/// An entry of an item's menu.
class KxSpecialTextBoxLockMenuCommand : public KTriggerCommand {
public:
    KxSpecialTextBoxLockMenuCommand(KxSpecialTextBoxGalleryModelItem *item, TextBoxAction action, const QString &text)
        : KTriggerCommand(KxApplication::findRelativeMainWindowX(item->model()), item)
        , m_item(item)
        , m_action(action)
    {
        setText(text);
    }
    void onTriggered() override
    {
        // Deletion alone asks first, because it cannot be undone. Any answer but OK leaves
        // everything as it was.
        if (m_action == RemoveKept) {
            const QString question = withNames(tr("%1 will be deleted immediately. You can't undo this action."), { m_item->text() });
            if (KxApplication::messageBox(question, tr("Are you sure you want to delete it?"), BoxOkCancel | BoxWarning) != AnswerOk)
                return;
        }
        const EntryTexts &texts = kEntryTexts[m_action];
        WhichTextBox which(m_item->index, m_action);
        if (FAILED(runCommand(CommandCall::here(CmdModularEntryMenuCommand, &which)))) {
            KxApplication::messageBox(tr(texts.message), tr(texts.caption), BoxWarning);
            return;
        }
        // Fetched now, because the item may be gone when the timer fires. The lambda therefore
        // holds the model alone, and as the timer's context the model also cancels the call if it
        // is destroyed first.
        KGalleryAbstractModel *model = m_item->model();
        QTimer::singleShot(0, model, [model] { // this menu goes with the entry
            model->setDirty();
            model->fetchItems();
            model->changed();
        });
        if (QWidget *window = QApplication::activeWindow()) // below the open gallery
            KLiteToastWidget::showTip(window, tr(texts.done), KApplication::loadIcon(QStringLiteral("ToastSuccess")), 3000, Qt::Tool, true, -1, Qt::AlignBottom);
    }

private:
    KxSpecialTextBoxGalleryModelItem *m_item;
    const TextBoxAction m_action;
};

void addMenu(KxSpecialTextBoxGalleryModelItem *item, int kind)
{
    auto *menu = new KListCommand(KxApplication::findRelativeMainWindowX(item->model()), item);
    if (!item->isCustom) {
        menu->addSubCommand(new KxSpecialTextBoxLockMenuCommand(item, ResetTheme, tr("Reset to default styles")));
    } else {
        constexpr const char *texts[] = { QT_TRANSLATE_NOOP("KxGallerySpecialTextBoxCommand", "Set as default title text box"),
            QT_TRANSLATE_NOOP("KxGallerySpecialTextBoxCommand", "Set as default subtitle text box"),
            QT_TRANSLATE_NOOP("KxGallerySpecialTextBoxCommand", "Set as default text text box") };
        // A kind may include the Vertical offset that prepareItems adds to an index. The remainder
        // takes it off, so both directions of a kind share one caption.
        menu->addSubCommand(new KxSpecialTextBoxLockMenuCommand(item, UseAsTheme, tr(texts[kind % TextBoxDataMgr::Vertical])));
        menu->addSubCommand(new KxSpecialTextBoxLockMenuCommand(item, RemoveKept, tr("Delete")));
    }
    item->setContextMenuCommand(menu);
}

}

KxSpecialTextBoxGalleryModel::KxSpecialTextBoxGalleryModel(QObject *parent)
    : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
{
    setColumns(3);
}

bool KxSpecialTextBoxGalleryModel::prepareItems()
{
    clear();
    TextBoxDataMgr &boxes = TextBoxDataMgr::instance();
    // Adds nothing for a box that cannot be had, so a gallery position says nothing about the
    // index of a box. The item carries that index itself.
    const auto add = [&](drawing::AbstractShape *box, int index, const QString &name, bool isCustom) {
        if (!box)
            return;
        auto *item = new KxSpecialTextBoxGalleryModelItem(this, box, index, name, isCustom);
        addMenu(item, textBoxKindOf(box));
        addElement(item);
    };
    const QString names[] = { tr("Title"), tr("Subtitle"), tr("Text") };
    addHeader(tr("Default textbox"));
    addElement(new KxSpecialTextBoxTitleButton(this, tr("Horizontal Text"), QStringLiteral("InsertTextboxHorizontal"), false));
    addElement(new KxSpecialTextBoxTitleButton(this, tr("Vertical Text"), QStringLiteral("InsertTextboxVertical"), true));
    // Where the first sample will be, behind the header and the two direction buttons. It is moved
    // to a new line below, so that it does not stand beside the buttons.
    const int first = count();
    // What people need most comes first.
    for (const int kind : { 2, 0, 1 }) {
        const int index = kind + (m_isVertical ? TextBoxDataMgr::Vertical : 0);
        add(boxes.getThemeTextBox(index), index, names[kind], false);
    }
    if (KGalleryModelAbstractItem *sample = element(first))
        sample->setToNewLine(true);
    // The header doubles as the notice that nothing has been kept.
    addHeader(boxes.userTextBoxCount() ? tr("Custom textbox") : tr("There is no custom text"));
    // Runs backwards, so the box stored last is shown first, while i remains its index in the
    // store.
    for (int i = boxes.userTextBoxCount() - 1; i >= 0; --i)
        add(boxes.getUserTextBox(i), i, boxes.userTextBoxName(i), true);
    return true;
}

bool KxSpecialTextBoxGalleryModel::clickIndex(int index)
{
    const auto *button = dynamic_cast<KxSpecialTextBoxTitleButton *>(element(index));
    if (!button)
        return KGalleryAbstractModel::clickIndex(index);
    if (std::exchange(m_isVertical, button->isVertical) != m_isVertical) {
        setDirty();
        // Fetching leads to prepareItems, which clears the old items, so button must not be used
        // from here on.
        fetchItems();
        changed();
    }
    return false; // people still want to choose
}

KxGallerySpecialTextBoxCommand::KxGallerySpecialTextBoxCommand(QObject *host, QObject *parent)
    : KxGalleryCommand(host, parent)
{
    setDataSource(new KxSpecialTextBoxGalleryModel(this));
}

QWidget *KxGallerySpecialTextBoxCommand::createExtendedWidget(QWidget *parent)
{
    dataSource()->setDirty(); // others may have kept some meanwhile
    return KxGalleryCommand::createExtendedWidget(parent);
}

void KxGallerySpecialTextBoxCommand::onIndexClicked(int index)
{
    // Title buttons are items of another class, so the cast gives null for them and nothing is
    // inserted.
    if (const auto *item = dynamic_cast<KxSpecialTextBoxGalleryModelItem *>(dataSource()->element(index))) {
        // The second number is 1 for a default box and 0 for a kept one. Without it, index 0 could
        // be the default title or the first kept box.
        WhichTextBox which(item->index, !item->isCustom);
        runCommand(CommandCall::here(CmdInsertPresetTextbox, &which));
    }
}
