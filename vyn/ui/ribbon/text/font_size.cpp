/*
 * Turns typed or chosen sizes into twentieths of a point and back. setRequested() reads the text
 * into m_requested, a trigger follows, and Get() hands that number to whoever carries out the
 * command. In the other direction zavUpdate() asks for the size of the selection, keeps it in
 * m_shown and writes it into the box. The preview variant runs the command directly instead of
 * triggering it.
 */
#include "vyn/ui/ribbon/text/font_size.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "core/runtime/typed_number.h"

#include <QLocale>

namespace {

const KCommandRegistration<KxVynFontSizeCommand, KxMainWindow> plain(u"KxVynFontSizeCommand");
const KCommandRegistration<KxVynFontSizePreviewCommand, KxMainWindow> preview(u"KxVynFontSizePreviewCommand");

// An answer that is no size; zavUpdate() leaves the box empty for it.
constexpr int SizesDiffer = 9999999;

}

KxVynFontSizeCommand::KxVynFontSizeCommand(QObject *host, QObject *parent)
    : KxFontSizeComboboxCommandBase(host, parent)
{
    setItems(QStringLiteral("8;9;10;12;14;16;18;20;24;28;32;36;40;44;48;54;60;66;72;80;88;96"));
    // As many as there are sizes in the list, so all of them show without scrolling.
    setMaxVisibleItems(22);
}

void KxVynFontSizeCommand::setFixedWidth(int width)
{
    m_width = int(KQIVStyle::dpiScaled(width));
}

void KxVynFontSizeCommand::copyProperties(KCommand *target)
{
    KxFontSizeComboboxCommandBase::copyProperties(target);
    // The width has been scaled already, so it is copied directly; setFixedWidth() would scale it
    // a second time.
    if (auto *size = qobject_cast<KxVynFontSizeCommand *>(target))
        size->m_width = m_width;
}

QWidget *KxVynFontSizeCommand::createPocketWidget(QWidget *parent)
{
    QWidget *box = KxFontSizeComboboxCommandBase::createPocketWidget(parent);
    // Without a width from the description it is still -1, and the box keeps its own.
    if (m_width > 0)
        box->setFixedWidth(m_width);
    return box;
}

bool KxVynFontSizeCommand::setRequested(const QString &text)
{
    bool isNumber = false;
    const double points = typedNumber(text, QLocale(), &isNumber);
    // 10.5 points become 210; fractions of a twentieth are cut off. Text that is no number falls
    // back to the size shown, so that the caller finds no change.
    m_requested = isNumber ? int(points * 20) : m_shown;
    return isNumber;
}

void KxVynFontSizeCommand::comboBoxTriggered(const QString &text)
{
    if (!setRequested(text))
        KxApplication::messageBox(tr("This is not a valid integer."), BoxWarning);
    // The size already shown isn't applied again. After the warning above both numbers are equal,
    // so invalid text ends here as well.
    if (m_requested != m_shown)
        trigger();
}

HRESULT KxVynFontSizeCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    return answerNumber(code, m_requested, out);
}

void KxVynFontSizeCommand::zavUpdate(IActionTarget *target)
{
    if (!isNeedUpdate())
        return;
    // The -1 stands for no answer and leaves the box empty, as any number not above 0 does.
    m_shown = askNumber(target, StateValue, -1);
    QLocale plain;
    plain.setNumberOptions(QLocale::OmitGroupSeparator);
    // 210 is shown as 10.5, with the decimal sign of the user's language but without separators
    // between thousands.
    const QString text = m_shown > 0 && m_shown != SizesDiffer ? plain.toString(m_shown / 20.0, 'g', 6) : QString();
    if (text != selectedText())
        setSelectedText(text);
}

void KxVynFontSizePreviewCommand::update()
{
    // The box keeps its text while sizes are being tried out.
    if (isNeedUpdateCommand())
        KxVynFontSizeCommand::update();
}

QWidget *KxVynFontSizePreviewCommand::createPocketWidget(QWidget *parent)
{
    QWidget *widget = KxVynFontSizeCommand::createPocketWidget(parent);
    if (auto *box = qobject_cast<KComboBox *>(widget)) {
        // Replaces the 22 that the base class sets; the remaining sizes are reached by scrolling.
        box->setMaxVisibleItems(16);
        registerService(box);
    }
    return widget;
}

bool KxVynFontSizePreviewCommand::simulateTrigger(const QString &text)
{
    // Unlike comboBoxTriggered() this gives no warning, as a message would get in the way of a
    // preview.
    if (!setRequested(text))
        return false;
    // At once: it has to lie inside the open step.
    run(OLECMDEXECOPT_DODEFAULT, this);
    return true;
}
