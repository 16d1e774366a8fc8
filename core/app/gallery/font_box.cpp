/*
 * Fills an editable font list and passes what is picked in it to the selection. m_shown holds the
 * name last reported or taken, and typed text stays provisional until takeText adopts it. Picks
 * and typed names both leave the box through indexClicked, which the command receives in
 * on_triggered; it stores the chosen name and triggers, and Get hands that name over. In the other
 * direction zavUpdate reads the font of the selection and sends it to the boxes by signal. The
 * previewer follows the popup on its own and applies a hovered entry only while the list is open.
 */
#include "core/app/gallery/font_box.h"

#include "core/app/application/application.h"
#include "core/app/command/command_widgets.h"
#include "core/app/gallery/online_fonts.h"
#include "core/app/gallery/preview.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/keys.h"
#include "core/layer/application.h"
#include "core/layer/document.h"
#include "core/text/embedded_fonts.h"

#include <QFontDatabase>
#include <QKeyEvent>
#include <QPainter>

namespace {

// Null without an application; getDocumentFonts is then called with null, so its overrides have to
// cope with that.
IKDocument *activeDocument()
{
    IKApplication *application = KxApplication::coreApplication();
    return application ? application->activeDocument() : nullptr;
}

}

KxGalleryModelFontItem::KxGalleryModelFontItem(KGalleryAbstractModel *model, const QString &family, int schemeIndex)
    : KGalleryModelAbstractItem(model)
    , m_family(family)
    , m_scheme(schemeIndex)
{
    setText(family);
    setToNewLine(true);
}

// Index 0 gives the theme's major Latin font and 1 its minor one, as DrawingML references; other
// indexes give the family name. An item with index 1 and family "Calibri" yields +mn-lt, not
// Calibri.
QString KxGalleryModelFontItem::value() const
{
    return m_scheme == 0 ? QStringLiteral("+mj-lt") : m_scheme == 1 ? QStringLiteral("+mn-lt") : m_family;
}

QSize KxGalleryModelFontItem::sizeHint(ViewType) const
{
    // The same height that KGalleryComboBox::showPopup multiplies by its row limit; if the two
    // differ, the list no longer shows that number of rows.
    return QSize(-1, px(28));
}

void KxGalleryModelFontItem::drawContent(QPainter *painter, const QRect &rect, ViewType)
{
    const KSkinColors &c = KAppSkin::instance()->colors();
    QFont font(m_family);
    font.setPixelSize(px(15));
    // A face without letters is named in the program's own font.
    static QHash<QString, bool> readable;
    // Worked out once for each family and kept for the rest of the run in a table that all items
    // share, so that repainting doesn't ask the font database again. Symbol faces are ruled out
    // even if they have a glyph for the letter.
    if (!readable.contains(m_family))
        readable.insert(m_family, !QFontDatabase().writingSystems(m_family).contains(QFontDatabase::Symbol) && QFontMetrics(font).inFont(QLatin1Char('a')));
    painter->save();
    painter->setFont(readable.value(m_family) ? font : QApplication::font());
    painter->setPen(c.text);
    painter->setClipRect(rect);
    const QRect line = rect.adjusted(px(8), 0, -px(6), 0);
    painter->drawText(line, Qt::AlignVCenter | Qt::AlignLeft | Qt::TextSingleLine, m_family);
    if (!detail().isEmpty()) {
        painter->setFont(QApplication::font());
        painter->setPen(c.secondary);
        painter->drawText(line, Qt::AlignVCenter | Qt::AlignRight | Qt::TextSingleLine, detail());
    }
    painter->restore();
}

KxGalleryFontComboBox::KxGalleryFontComboBox(QWidget *parent)
    : KGalleryComboBox(parent)
{
    setModel(new KGalleryAbstractModel(KxApplication::coreApplication(), this));
    setEditable(true);
    setFixedHeight(rowPx(24));
    setPopupWidth(px(280));
    connect(lineEdit(), &QLineEdit::returnPressed, this, &KxGalleryFontComboBox::commitText);
}

QSize KxGalleryFontComboBox::sizeHint() const
{
    return QSize(px(144), px(24));
}

// Rebuilds the list in the order theme, document, installed, online. The order matters, because
// both findElemInAllFontList and the completion of typed names prefer earlier entries.
void KxGalleryFontComboBox::fill()
{
    KGalleryAbstractModel *list = model();
    list->clear();
    updateThemeFonts();
    const auto section = [list](const QString &title, const QStringList &families) {
        if (families.isEmpty())
            return;
        list->addHeader(title);
        for (const QString &family : families)
            list->addElement(new KxGalleryModelFontItem(list, family));
    };
    QStringList used = getDocumentFonts(activeDocument());
    used.removeDuplicates();
    section(tr("In This Presentation"), used);
    const QFontDatabase fonts;
    QStringList all;
    for (const QString &family : fonts.families()) {
        // Equal names of several makers count once.
        const QString name = family.section(QLatin1String(" ["), 0, 0);
        // The first two checks need the full name, while the list holds the short one: "Sans [A]"
        // and "Sans [B]" both become "Sans", and the second is dropped.
        if (!fonts.isPrivateFamily(family) && !TxEmbeddedFonts::isOfDocument(family) && !all.contains(name))
            all.append(name);
    }
    section(tr("All Fonts"), all);
    section(tr("Online Fonts"), KxOnlineFontController::instance()->families());
    list->setDirty(false);
}

KxOnlineFontResumeHelper *KxGalleryFontComboBox::createResumeHelper(QObject *parent)
{
    return new KxOnlineFontResumeHelper(parent);
}

// A family can be listed several times, for instance as a theme font and again among all fonts. An
// entry whose index equals m_scheme ends the search at once; otherwise the first match is the
// answer. With m_scheme at -1, a theme entry at the top gives way to an ordinary one further down.
KxGalleryModelFontItem *KxGalleryFontComboBox::findElemInAllFontList(const QString &family) const
{
    KxGalleryModelFontItem *found = nullptr;
    for (int i = 0; i < model()->count(); ++i) {
        auto *item = qobject_cast<KxGalleryModelFontItem *>(model()->element(i));
        if (!item || item->family().compare(family, Qt::CaseInsensitive) != 0)
            continue;
        if (item->schemeIndex() == m_scheme)
            return item;
        found = found ? found : item;
    }
    return found;
}

void KxGalleryFontComboBox::showPopup()
{
    fill();
    if (const KxGalleryModelFontItem *item = findElemInAllFontList(m_shown))
        model()->setCurrentIndex(model()->indexOf(item));
    lineEdit()->setText(m_shown);
    KGalleryComboBox::showPopup();
}

void KxGalleryFontComboBox::setCurrentText(const QString &family, bool force)
{
    // An unforced update must not overwrite a name that is being typed or change the box while its
    // list is open. m_shown then keeps its old value too.
    if (!force && (isPopuping() || (lineEdit()->hasFocus() && lineEdit()->isModified())))
        return;
    m_shown = family;
    // Told again and again: a name that is marked to be typed over stays so.
    if (lineEdit()->text() == family)
        return;
    lineEdit()->setText(family);
    lineEdit()->setCursorPosition(0);
}

void KxGalleryFontComboBox::setSchemeFont(const QString &family, qint32 schemeIndex, bool force)
{
    m_scheme = schemeIndex;
    setCurrentText(family, force);
}

void KxGalleryFontComboBox::commitText()
{
    // takeText clears the modified mark before the keys go back, so a FocusOut that follows
    // neither applies the name again nor restores the old one.
    takeText();
    returnKeys(this);
}

void KxGalleryFontComboBox::takeText()
{
    const QString typed = lineEdit()->text().trimmed();
    // Cleared first, because setCurrentText would refuse an update caused by indexClicked while
    // the focused text still counts as modified.
    lineEdit()->setModified(false);
    if (typed.isEmpty()) {
        lineEdit()->setText(m_shown);
        return;
    }
    if (!model()->count())
        fill();
    KxGalleryModelFontItem *item = findElemInAllFontList(typed);
    // A font that isn't installed may be on the machine where the slides are shown.
    const bool foreign = !item;
    // Made for the signal alone and not added to the list. It is deleted right after, so slots
    // have to copy what they need from it.
    if (foreign)
        item = new KxGalleryModelFontItem(model(), typed);
    // Takes the spelling of the list: "arial" becomes "Arial".
    m_shown = item->family();
    lineEdit()->setText(m_shown);
    Q_EMIT indexClicked(item);
    if (foreign)
        delete item;
}

bool KxGalleryFontComboBox::eventFilter(QObject *watched, QEvent *event)
{
    if (watched != lineEdit())
        return KGalleryComboBox::eventFilter(watched, event);
    if (event->type() == QEvent::KeyPress) {
        auto *key = static_cast<QKeyEvent *>(event);
        if (key->key() == Qt::Key_Escape) {
            lineEdit()->setModified(false);
            lineEdit()->setText(m_shown);
            returnKeys(this);
            return true;
        }
        if (key->key() == Qt::Key_Down || key->key() == Qt::Key_F4) {
            showPopup();
            return true;
        }
        // Backspace and Return have no printable text and go on to the edit. So deleting doesn't
        // bring a completion back, and Return still arrives as returnPressed.
        if (!key->text().isEmpty() && key->text().at(0).isPrint() && !(key->modifiers() & (Qt::ControlModifier | Qt::AltModifier))) {
            // Completes the name and selects what was added, so that typing goes on.
            if (!model()->count())
                fill();
            lineEdit()->insert(key->text());
            lineEdit()->setModified(true);
            const QString typed = lineEdit()->text();
            bool isWhole = false; // "Noto Sans" is a font, though others go on from there
            for (int i = 0; i < model()->count(); ++i) {
                const auto *item = qobject_cast<KxGalleryModelFontItem *>(model()->element(i));
                isWhole = isWhole || (item && item->family().compare(typed, Qt::CaseInsensitive) == 0);
            }
            // Completes only with the cursor at the end, so that letters put into the middle stay
            // as typed. The first longer name in list order is used.
            for (int i = 0; i < model()->count() && !isWhole && lineEdit()->cursorPosition() == typed.size(); ++i) {
                const auto *item = qobject_cast<KxGalleryModelFontItem *>(model()->element(i));
                if (item && item->family().size() > typed.size() && item->family().startsWith(typed, Qt::CaseInsensitive)) {
                    lineEdit()->setText(typed + item->family().mid(typed.size()));
                    // setText clears the mark, and without it the text would no longer count as
                    // typed.
                    lineEdit()->setModified(true);
                    // Selects backwards, which leaves the cursor behind the typed part. For "Ari"
                    // and "Arial" the start is 5 and the length -2: "al" is selected, the cursor
                    // stands at 3, and the next letter replaces the selection.
                    lineEdit()->setSelection(item->family().size(), typed.size() - item->family().size());
                    break;
                }
            }
            return true;
        }
    } else if (event->type() == QEvent::FocusOut && lineEdit()->isModified() && !isPopuping()) {
        const Qt::FocusReason reason = static_cast<QFocusEvent *>(event)->reason();
        // Tab and Shift+Tab apply the typed name. Losing the keys in another way, such as by a
        // click elsewhere, puts the last name back.
        if (reason == Qt::TabFocusReason || reason == Qt::BacktabFocusReason) {
            takeText();
        } else {
            lineEdit()->setModified(false);
            lineEdit()->setText(m_shown);
        }
    } else if (event->type() == QEvent::MouseButtonRelease && !lineEdit()->hasSelectedText()) {
        lineEdit()->selectAll();
    }
    return KGalleryComboBox::eventFilter(watched, event);
}

KCmdFontPreviewer::KCmdFontPreviewer()
    : m_preview(nullptr)
{
    QObject::connect(&m_preview, &KTransPreview::doPreview, [this] { m_apply(); });
}

KCmdFontPreviewer::~KCmdFontPreviewer()
{
    // The previewer is no QObject, so Qt can't drop these links with it; a box that lives longer
    // would call into a destroyed object.
    for (const QMetaObject::Connection &link : m_links)
        QObject::disconnect(link);
}

void KCmdFontPreviewer::hover(const std::function<void()> &apply)
{
    // Ends the old preview before m_apply changes, so that the new entry isn't applied on top of
    // it.
    endPreviewTrans();
    if (!m_popupOpen || !KTransPreview::isWanted())
        return;
    m_apply = apply;
    m_preview.beginPreviewEx(QString(), {});
}

void KCmdFontPreviewer::registerService(KxGalleryFontPreviewComboBox *box)
{
    m_links.append(QObject::connect(box, &KGalleryComboBox::popupShown, [this] { m_popupOpen = true; }));
    m_links.append(QObject::connect(box, &KGalleryComboBox::popupHidden, [this] { leavePopupShow(); }));
    m_links.append(QObject::connect(box->model(), &KGalleryAbstractModel::indexHovered, [this, box](int index) {
        if (KGalleryModelAbstractItem *item = box->model()->element(index))
            hover([this, item] { simulateTrigger(item); });
        else
            endPreviewTrans();
    }));
}

void KCmdFontPreviewer::registerService(KComboBox *box)
{
    m_links.append(QObject::connect(box, &KLiteComboBox::popupShown, [this] { m_popupOpen = true; }));
    m_links.append(QObject::connect(box, &KLiteComboBox::popupHidden, [this] { leavePopupShow(); }));
    m_links.append(QObject::connect(box, QOverload<const QString &>::of(&QComboBox::textHighlighted),
        [this](const QString &text) { hover([this, text] { simulateTrigger(text); }); }));
}

bool KCmdFontPreviewer::endPreviewTrans()
{
    if (!m_preview.isInPreview())
        return false;
    m_preview.endPreview(false);
    return true;
}

void KCmdFontPreviewer::leavePopupShow()
{
    // The preview has to end first: once m_popupOpen is false, isNeedUpdateCommand lets updates
    // through, and they could read the font that was only being shown.
    endPreviewTrans();
    m_popupOpen = false;
}

KxFontComboboxCommand::KxFontComboboxCommand(QObject *host, QObject *parent)
    : KxLegacyCommandBase_KCommand(host, parent)
{
}

void KxFontComboboxCommand::setMinimumWidth(int width)
{
    m_minimum = int(KQIVStyle::dpiScaled(width));
}

void KxFontComboboxCommand::setFixedWidth(int width)
{
    m_fixed = int(KQIVStyle::dpiScaled(width));
}

QSizePolicy::Policy KxFontComboboxCommand::convertSizePolicy(const QString &name)
{
    static const QHash<QString, QSizePolicy::Policy> policies {
        { QStringLiteral("Fixed"), QSizePolicy::Fixed },
        { QStringLiteral("Minimum"), QSizePolicy::Minimum },
        { QStringLiteral("MinimumExpanding"), QSizePolicy::MinimumExpanding },
        { QStringLiteral("Expanding"), QSizePolicy::Expanding },
        { QStringLiteral("Ignored"), QSizePolicy::Ignored },
    };
    return policies.value(name, QSizePolicy::Preferred);
}

QWidget *KxFontComboboxCommand::createPocketWidget(QWidget *parent)
{
    auto *box = new KxGalleryFontPreviewComboBox(parent);
    initBox(box);
    return box;
}

void KxFontComboboxCommand::initBox(KxGalleryFontPreviewComboBox *box)
{
    box->setDefaultCommand(this);
    QSizePolicy policy = box->sizePolicy();
    if (!m_vertical.isEmpty())
        policy.setVerticalPolicy(convertSizePolicy(m_vertical));
    if (!m_horizontal.isEmpty())
        policy.setHorizontalPolicy(convertSizePolicy(m_horizontal));
    box->setSizePolicy(policy);
    // The minimum is at least the size hint, but a fixed width replaces it even when smaller,
    // since it sets both limits. Without a fixed width the box stays at its minimum, unless a
    // horizontal policy was given, which leaves it free to stretch.
    box->setMinimumWidth(qMax(m_minimum, box->sizeHint().width()));
    if (m_fixed > 0)
        box->setFixedWidth2(m_fixed);
    else if (m_horizontal.isEmpty())
        box->setFixedWidth(box->minimumWidth());
    connect(box, &KGalleryComboBox::indexClicked, this, &KxFontComboboxCommand::on_triggered);
    connect(this, &KxFontComboboxCommand::comboBoxEditTextChange, box, &KxGalleryFontComboBox::setCurrentText);
    connect(this, &KxFontComboboxCommand::schemeFontChange, box, &KxGalleryFontComboBox::setSchemeFont);
    // A box made after the last zavUpdate missed its signal and gets the name here.
    box->setCurrentText(m_family, true);
}

HRESULT KxFontComboboxCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    if (!out)
        return E_POINTER;
    const ULONG kind = code >> 16;
    if (kind == StateValue || kind == StateIndex || kind == StateChecked)
        return E_NOTIMPL;
    // The handler frees the text.
    *static_cast<ZVALUE *>(out) = reinterpret_cast<ZVALUE>(bstrFrom(m_chosen));
    return S_OK;
}

void KxFontComboboxCommand::zavUpdate(IActionTarget *target)
{
    m_family = askText(target, StateText);
    Q_EMIT schemeFontChange(m_family, askNumber(target, StateIndex, -1), false);
}

// The name has to be stored before trigger, because Get reads m_chosen.
void KxFontComboboxCommand::triggerItem(const QString &family)
{
    m_chosen = family;
    trigger();
}

void KxFontComboboxCommand::on_triggered(KGalleryModelAbstractItem *item)
{
    const auto *font = qobject_cast<KxGalleryModelFontItem *>(item);
    const QString family = font ? font->value() : item ? item->text() : QString();
    auto *box = qobject_cast<KxGalleryFontComboBox *>(sender());
    if (KxOnlineFontController::instance()->isOnlineFont(family) && box) {
        // The font is applied only once the helper reports back, so the name is captured by value
        // and not through the item. What gets applied is the name handed back, which need not
        // equal the one asked for.
        box->createResumeHelper(this)->start(family, [this, family](const QString &found) {
            if (found.isEmpty())
                onFontMissing(family);
            else
                triggerItem(found);
        });
    } else if (!family.isEmpty()) {
        triggerItem(family);
    }
}
