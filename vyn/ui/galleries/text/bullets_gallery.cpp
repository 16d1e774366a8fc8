#include "vyn/ui/galleries/text/bullets_gallery.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/style/draw_help.h"
#include "core/app/window/main_window.h"
#include "core/layer/command_ids.h"
#include "core/text/fonts.h"
#include "core/text/numbering.h"
#include "core/text/text_commands.h"
#include "vyn/commands/dispatch/selection.h"

#include <QPainter>

namespace {

const KCommandRegistration<KxVynBulletsNumberingGalleryCommand, KxMainWindow> gallery(u"KxVynBulletsNumberingGalleryCommand");

struct Preset {
    int sign; ///< character or numbering style
    const char *font, *name;
};
constexpr Preset bullets[] = {
    { 0x2022, "Arial", QT_TRANSLATE_NOOP("KxVynBulletsNumberingGalleryCommand", "Filled Round Bullets") },
    { 'o', "Courier New", QT_TRANSLATE_NOOP("KxVynBulletsNumberingGalleryCommand", "Hollow Round Bullets") },
    { 0xA7, "Wingdings", QT_TRANSLATE_NOOP("KxVynBulletsNumberingGalleryCommand", "Filled Square Bullets") },
    { 'q', "Wingdings", QT_TRANSLATE_NOOP("KxVynBulletsNumberingGalleryCommand", "Hollow Square Bullets") },
    { 'v', "Wingdings", QT_TRANSLATE_NOOP("KxVynBulletsNumberingGalleryCommand", "Star Bullets") },
    { 0xD8, "Wingdings", QT_TRANSLATE_NOOP("KxVynBulletsNumberingGalleryCommand", "Arrow Bullets") },
    { 0xFC, "Wingdings", QT_TRANSLATE_NOOP("KxVynBulletsNumberingGalleryCommand", "Checkmark Bullets") },
};
// The numbers of a list are set in the heading font of the theme.
constexpr Preset numbers[] = { { 3, "+mj-lt", "1. 2. 3." }, { 2, "+mj-lt", "1) 2) 3)" }, { 7, "+mj-lt", "I. II. III." }, { 1, "+mj-lt", "A. B. C." },
    { 9, "+mj-lt", "a) b) c)" }, { 0, "+mj-lt", "a. b. c." }, { 6, "+mj-lt", "i. ii. iii." } };

/// Three lines of a list as it will look.
class ListItem : public KGalleryModelAbstractItem {
public:
    ListItem(KGalleryAbstractModel *model, const Preset *preset, bool isNumber)
        : KGalleryModelAbstractItem(model)
        , m_preset(preset)
        , m_number(isNumber)
    {
        setHSpace(px(4));
        setVSpace(px(4));
        setDetail(preset ? KxVynBulletsNumberingGalleryCommand::tr(preset->name) : KxVynBulletsNumberingGalleryCommand::tr("None"));
    }
    const Preset *preset() const { return m_preset; }
    QSize sizeHint(ViewType) const override { return { px(72), px(72) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        painter->save();
        const QRect box = rect.adjusted(px(3), px(3), -px(3), -px(3));
        KDrawHelper::drawBorder(painter, box, c.line);
        painter->setPen(c.text);
        QFont font = QApplication::font();
        font.setPixelSize(px(12));
        if (!m_preset) {
            painter->setFont(font);
            painter->drawText(box, Qt::AlignCenter, detail());
            painter->restore();
            return;
        }
        for (int line = 0; line < 3; ++line) {
            const int middle = box.top() + box.height() * (2 * line + 1) / 6;
            QString sign = numberText(m_preset->sign, line + 1);
            if (!m_number) {
                // Letters of symbol fonts are shown by what they look like.
                const uint32_t shown = TxFonts::symbolCharacter(QString::fromLatin1(m_preset->font), uint32_t(m_preset->sign));
                const uint character = shown ? shown : uint(m_preset->sign);
                sign = QString::fromUcs4(&character, 1);
            }
            painter->setFont(font);
            const QRect place(box.left() + px(6), middle - px(10), px(20), px(20));
            painter->drawText(place, Qt::AlignVCenter | (m_number ? Qt::AlignRight : Qt::AlignHCenter), sign);
            painter->fillRect(QRect(place.right() + px(6), middle, box.right() - place.right() - px(12), qMax(1, px(1.5))), c.secondary);
        }
        painter->restore();
    }

private:
    const Preset *m_preset;
    bool m_number;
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
    if (count())
        return true;
    addElement(new ListItem(this, nullptr, m_numbers));
    if (m_numbers) {
        for (const Preset &preset : numbers)
            addElement(new ListItem(this, &preset, true));
    } else {
        for (const Preset &preset : bullets)
            addElement(new ListItem(this, &preset, false));
    }
    return true;
}

void KxVynBulletsNumberingGalleryModel::markSign(int sign)
{
    int found = sign < 0 ? 0 : -1;
    for (int i = 1; i < count() && found < 0; ++i) {
        if (static_cast<ListItem *>(element(i))->preset()->sign == sign)
            found = i;
    }
    setCurrentIndex(found);
}

KxVynBulletsNumberingGalleryModel *KxVynBulletsNumberingGalleryCommand::model()
{
    if (!dataSource())
        setDataSource(new KxVynBulletsNumberingGalleryModel(item() && item()->id == CmdNumbering, this));
    return static_cast<KxVynBulletsNumberingGalleryModel *>(dataSource());
}

void KxVynBulletsNumberingGalleryCommand::zavUpdate(IActionTarget *)
{
    if (selection::isDiagram())
        setEnabled(false);
}

QWidget *KxVynBulletsNumberingGalleryCommand::createExtendedWidget(QWidget *parent)
{
    model()->fetchItems();
    IActionTarget *target = commandTarget();
    model()->markSign(target && checkedHint() ? qMax(0, askNumber(target, StateValue, 0)) : -1);
    return KxGalleryCommand::createExtendedWidget(parent);
}

void KxVynBulletsNumberingGalleryCommand::onTriggered()
{
    m_on = !checkedHint();
    click();
}

void KxVynBulletsNumberingGalleryCommand::onIndexClicked(int index)
{
    if (index < 0)
        return;
    m_on = index > 0;
    if (m_on)
        m_chosen = index;
    click();
}

HRESULT KxVynBulletsNumberingGalleryCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    if (!out)
        return E_POINTER;
    const auto *item = static_cast<ListItem *>(m_chosen > 0 ? model()->element(m_chosen) : nullptr);
    ZVALUE &answer = *static_cast<ZVALUE *>(out);
    switch (code >> 16) {
    case StateChecked:
        answer = m_on;
        return S_OK;
    case StateValue:
        answer = item ? item->preset()->sign : NoValue;
        return S_OK;
    case StateText:
        answer = item ? reinterpret_cast<ZVALUE>(bstrFrom(QString::fromLatin1(item->preset()->font))) : 0;
        return S_OK;
    default:
        return E_NOTIMPL;
    }
}
