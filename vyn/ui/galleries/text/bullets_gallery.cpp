/*
 * Offers bullets or numberings as small samples and applies the one chosen. Opening fills the
 * model, then showAs() fits it to the selected text. A click on an entry or on the face records
 * the choice in m_on and m_chosen and calls click(); Get() answers from these two whether a list
 * is wanted, with which sign and in which font. Entry 0 stands for no list.
 */
#include "vyn/ui/galleries/text/bullets_gallery.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/text_dialogs.h"
#include "core/app/gallery/colors.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/drawing/contrast.h"
#include "core/layer/command_ids.h"
#include "core/text/list_format.h"
#include "core/text/text_commands.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/ui/galleries/text/list_samples.h"

#include <QPainter>

namespace {

const KCommandRegistration<KxVynBulletsNumberingGalleryCommand, KxMainWindow> gallery(u"KxVynBulletsNumberingGalleryCommand");

/// Three lines of a list as it will look.
class ListItem : public KGalleryModelAbstractItem {
public:
    ListItem(KGalleryAbstractModel *model, const ListSample &sample, bool isNumber)
        : KGalleryModelAbstractItem(model)
        , m_sample(sample)
        , m_isNumber(isNumber)
    {
        setHSpace(px(4));
        setVSpace(px(4));
        setDetail(nameOfSample(sample, isNumber));
    }
    const ListSample &sample() const { return m_sample; }
    QSize sizeHint(ViewType) const override { return { px(72), px(72) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        // Colour and first number are read from the model at each drawing, so showAs() can change
        // them without new items.
        const auto *list = static_cast<const KxVynBulletsNumberingGalleryModel *>(model());
        const QColor ink = list->color().isValid() ? drawing::readableOn(list->color(), c.surface, c.surface) : c.text; // slides may be dark or light
        const QRect box = rect.adjusted(px(3), px(3), -px(3), -px(3));
        KDrawHelper::drawBorder(painter, box, c.line);
        // A negative sign means that there is nothing to draw as a sample, so the name is shown
        // instead.
        if (m_sample.sign < 0)
            KDrawHelpFunc::drawColorText(painter, box, Qt::AlignCenter, detail(), c.text);
        else if (m_isNumber)
            drawNumberingSample(painter, box, m_sample.sign, list->first(), ink);
        else
            drawBulletSample(painter, box, m_sample, ink);
    }

private:
    ListSample m_sample;
    bool m_isNumber;
};

}

KxVynBulletsNumberingGalleryModel::KxVynBulletsNumberingGalleryModel(bool numbers, QObject *parent)
    : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
    , m_numbers(numbers)
{
    setColumns(4);
}

bool KxVynBulletsNumberingGalleryModel::prepareItems()
{
    // The samples do not depend on the selection, so they are built once and kept.
    if (count())
        return true;
    // Has to be first: showAs() and onIndexClicked() take index 0 for no list.
    addElement(new ListItem(this, {}, m_numbers));
    for (const ListSample &sample : m_numbers ? numberSamples() : bulletSamples())
        addElement(new ListItem(this, sample, m_numbers));
    return true;
}

void KxVynBulletsNumberingGalleryModel::showAs(const TxListFormat &list)
{
    const drawing::TextBulletColor own = list.color.value_or(drawing::TextBulletColor::followText());
    m_color = own.hasBuClr() ? KThemeColorItem(own.color()).toQColor() : QColor();
    const bool isOwn = list.type == (m_numbers ? TxNumberList : TxBulletList);
    // A numbered list that begins with 5 makes the number samples begin with 5. Bullets, and
    // numbers below 1, give 1.
    m_first = m_numbers && isOwn ? qMax(1, list.first) : 1;
    // Text without a list marks entry 0. A list of the other kind leaves -1, so nothing is marked.
    // Otherwise the search starts at 1, and the sign of the third sample marks entry 3. Signs
    // alone are compared, not fonts.
    int found = list.type == TxNoList ? 0 : -1;
    for (int i = 1; isOwn && i < count() && found < 0; ++i) {
        if (static_cast<ListItem *>(element(i))->sample().sign == list.sign)
            found = i;
    }
    setCurrentIndex(found);
}

KxVynBulletsNumberingGalleryModel *KxVynBulletsNumberingGalleryCommand::model()
{
    // Made on first use, when item() can tell whether this command is for numbering; without an
    // item it is for bullets. The kind stays fixed from then on.
    if (!dataSource())
        setDataSource(new KxVynBulletsNumberingGalleryModel(item() && item()->id == CmdNumbering, this));
    return static_cast<KxVynBulletsNumberingGalleryModel *>(dataSource());
}

void KxVynBulletsNumberingGalleryCommand::zavUpdate(IActionTarget *)
{
    // Can only switch the command off; in other cases its state is left as it was.
    if (selection::selectionHasSmartArt())
        setEnabled(false);
}

QWidget *KxVynBulletsNumberingGalleryCommand::createExtendedWidget(QWidget *parent)
{
    // The entries must be there before showAs() looks for the one to mark.
    model()->fetchItems();
    model()->showAs(txListOf(textsToFormat(nullptr)));
    return KxGalleryCommand::createExtendedWidget(parent);
}

void KxVynBulletsNumberingGalleryCommand::onTriggered()
{
    // Turns the present state round and leaves m_chosen alone, so the entry picked last comes
    // back.
    m_on = !checkedHint();
    click();
}

void KxVynBulletsNumberingGalleryCommand::onIndexClicked(int index)
{
    if (index < 0)
        return;
    // Entry 0 switches the list off but does not replace m_chosen. After picking 3 and then 0, a
    // press on the face brings 3 back.
    m_on = index > 0;
    if (m_on)
        m_chosen = index;
    click();
}

HRESULT KxVynBulletsNumberingGalleryCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    if (!out)
        return E_POINTER;
    // Null until an entry has been picked; the answers below then give no sign and no font, which
    // leaves the usual one.
    const auto *item = static_cast<ListItem *>(m_chosen > 0 ? model()->element(m_chosen) : nullptr);
    ZVALUE &answer = *static_cast<ZVALUE *>(out);
    // The upper 16 bits of the code tell which state is asked for.
    switch (code >> 16) {
    case StateChecked:
        answer = m_on;
        return S_OK;
    case StateValue:
        answer = item ? item->sample().sign : NoValue;
        return S_OK;
    case StateText:
        // The string is handed over as a pointer inside the integer answer.
        answer = item ? reinterpret_cast<ZVALUE>(bstrFrom(item->sample().font)) : 0;
        return S_OK;
    default:
        return E_NOTIMPL;
    }
}
