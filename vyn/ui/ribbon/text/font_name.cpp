/*
 * Offers the fonts of the theme and of the document in the font box, and tries out or applies the
 * one chosen. The command creates the box and registers it; for a preview, simulateTrigger()
 * stores the font and runs the command at once. When the preview ends, the view is updated
 * immediately. For fonts that have to be fetched first, a helper notes the selection and lets the
 * work resume only if it is still the same.
 */
#include "vyn/ui/ribbon/text/font_name.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/message_box.h"
#include "core/app/gallery/online_fonts.h"
#include "core/app/window/main_window.h"
#include "core/drawing/theme.h"
#include "core/layer/application.h"
#include "core/layer/document.h"
#include "core/layer/view.h"
#include "core/runtime/name_list.h"
#include "core/text/font_table.h"
#include "core/text/text_stream_face.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/application/application.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/commands/dispatch/selection.h"

namespace {

const KCommandRegistration<KxVynFontComboboxCommand, KxMainWindow> fontName(u"KxVynFontComboboxCommand");

/// The font is meant for what was selected when people chose it.
class KxVynOnlineFontResumeHelper : public KxOnlineFontResumeHelper {
public:
    using KxOnlineFontResumeHelper::KxOnlineFontResumeHelper;

protected:
    bool prepareSaveStep() override
    {
        m_identity = readActiveIdentity();
        return !m_identity.isEmpty();
    }
    // If anything else is selected by now, the font isn't applied to it.
    bool prepareResumeStep() override { return readActiveIdentity() == m_identity; }

private:
    static QVector<quintptr> readActiveIdentity()
    {
        // The addresses serve only as numbers to compare and are never followed, so objects
        // deleted in the meantime do no harm. The order counts too: the same shapes listed
        // differently make another identity.
        QVector<quintptr> all { quintptr(selection::document()) };
        for (const drawing::AbstractShape *shape : selection::shapes())
            all.append(quintptr(shape));
        if (const drawing::TextFrameControl *text = selection::editedText()) {
            // Within edited text the range counts as well: moving the cursor inside the same shape
            // already makes a different selection.
            const TxBeanGCPRange range = selection::rangeIn(text);
            all.append({ quintptr(text), quintptr(range.start), quintptr(range.length) });
        }
        return all;
    }
    QVector<quintptr> m_identity;
};

}

bool KVynCmdFontPreviewer::endPreviewTrans()
{
    // The view needs updating only if the base class did end a preview.
    if (!KCmdFontPreviewer::endPreviewTrans())
        return false;
    if (IKVynView *view = selection::view())
        view->UpdateNow();
    return true;
}

void KxVynGalleryFontComboBox::updateThemeFonts()
{
    const auto slide = selection::slide();
    drawing::IThemeAgent *theme = slide ? slide->getThemeAgent() : nullptr;
    const drawing::ThemeFontScheme *fonts = theme ? theme->fontScheme() : nullptr;
    // Left before the heading is added, so that it never stands there without fonts.
    if (!fonts)
        return;
    model()->addHeader(tr("Theme Fonts"));
    // The position is also the number given to the item below: 0 for headings, 1 for body. The
    // order has to stay.
    const struct {
        const drawing::FontCollection &fonts;
        QString use;
    } entries[] = { { fonts->majorFont(), tr("Headings") }, { fonts->minorFont(), tr("Body") } };
    for (int i = 0; i < 2; ++i) {
        auto *item = new KxGalleryModelFontItem(model(), entries[i].fonts.latinFont().typeface, i);
        item->setDetail(entries[i].use);
        model()->addElement(item);
    }
}

KxOnlineFontResumeHelper *KxVynGalleryFontComboBox::createResumeHelper(QObject *parent)
{
    return new KxVynOnlineFontResumeHelper(parent);
}

QStringList KxVynGalleryFontComboBox::getDocumentFonts(IKDocument *document)
{
    QStringList names;
    // Without a document or a font table the loop ends at its first test and the list is empty.
    const auto table = document ? document->service<IKFontTable>() : nullptr;
    for (int i = 0; table && i < table->Count(); ++i) {
        TxFontFamilyName family;
        // Entries that can't be read are skipped, so there may be fewer names than Count() says.
        if (SUCCEEDED(table->GetAt(i, &family)))
            names.append(family.name());
    }
    return names;
}

void KxVynFontComboboxCommand::update()
{
    // While fonts are tried out the box doesn't jump.
    if (isNeedUpdateCommand())
        KxFontComboboxCommand::update();
}

QWidget *KxVynFontComboboxCommand::createPocketWidget(QWidget *parent)
{
    auto *box = new KComboBoxBase<KxVynGalleryFontComboBox>(parent);
    initBox(box);
    registerService(box);
    return box;
}

bool KxVynFontComboboxCommand::simulateTrigger(KGalleryModelAbstractItem *item)
{
    const auto *font = qobject_cast<KxGalleryModelFontItem *>(item);
    // Fonts that are still online can't be shown, so they aren't tried out. Returning false tells
    // the caller that nothing was done.
    if (!font || KxOnlineFontController::instance()->isOnlineFont(font->family()))
        return false;
    // Has to come before run(), which carries out the command with the chosen font.
    setChosenFont(font->value());
    // At once: it has to lie inside the open step.
    run(OLECMDEXECOPT_DODEFAULT, this);
    return true;
}

void KxVynFontComboboxCommand::onFontMissing(const QString &family)
{
    KVApplication::getInstance()->showMessageBox(withNames(tr("“%1” can't be fetched now."), { family }), BoxWarning);
}
