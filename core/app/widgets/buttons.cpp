/*
 * Gives labels, password fields and stacked pages the behaviour that Qt's own lack. The link label
 * builds its rich text from plain text and the skin's colours, and builds it again when its state
 * or palette changes. The stack takes its size from the page in front.
 */
#include "core/app/widgets/buttons.h"

#include "core/app/application/application.h"
#include "core/app/style/draw_help.h"

#include <QAction>
#include <QFocusEvent>

KxLinkLabel::KxLinkLabel(QWidget *parent)
    : QLabel(parent)
{
    setTextFormat(Qt::RichText);
    setTextInteractionFlags(Qt::LinksAccessibleByMouse | Qt::LinksAccessibleByKeyboard);
    connect(this, &QLabel::linkActivated, this, &KxLinkLabel::clicked);
}

void KxLinkLabel::initText(const QString &text, const QString &tip)
{
    m_text = text;
    const QColor color = isEnabled() ? KAppSkin::instance()->colors().accent : KAppSkin::instance()->colors().disabled;
    // Escaped, so that markup in the text shows as typed. Both values go into one call of arg, so
    // a %1 within the text stays as it is.
    setText(QStringLiteral("<a href='#' style='color:%1;text-decoration:none'>%2</a>").arg(color.name(), text.toHtmlEscaped()));
    if (!tip.isEmpty())
        setToolTip(tip);
}

void KxLinkLabel::changeEvent(QEvent *event)
{
    QLabel::changeEvent(event);
    // Passes no tip, which leaves the one set before in place.
    if ((event->type() == QEvent::EnabledChange || event->type() == QEvent::PaletteChange) && !m_text.isEmpty())
        initText(m_text);
}

void KxLinkLabel::focusInEvent(QFocusEvent *event)
{
    QLabel::focusInEvent(event);
    // The toolkit frames the link, and takes Enter for it, only after another Tab. Dialogs that open tell their first field of
    // a Tab before it has the keys: Enter means their button then.
    const Qt::FocusReason way = event->reason();
    // Selected text may be a link that is already marked; another step would then move past it.
    if (hasFocus() && way != Qt::MouseFocusReason && way != Qt::ActiveWindowFocusReason && !hasSelectedText())
        focusNextPrevChild(true);
}

KPwdLineEdit::KPwdLineEdit(QWidget *parent)
    : QLineEdit(parent)
{
    setEchoMode(Password);
}

KPwdLineEditReveal::KPwdLineEditReveal(QWidget *parent)
    : KPwdLineEdit(parent)
{
    QAction *eye = addAction(KApplication::loadIcon(QStringLiteral("view-visible")), TrailingPosition);
    eye->setCheckable(true);
    connect(eye, &QAction::toggled, this, [this](bool on) { setEchoMode(on ? Normal : Password); });
}

KFitStackedWidget::KFitStackedWidget(QWidget *parent)
    : QStackedWidget(parent)
{
    // Layouts keep the old size until they are told that the hint has changed.
    connect(this, &QStackedWidget::currentChanged, this, [this] { updateGeometry(); });
}

QSize KFitStackedWidget::sizeHint() const
{
    // Without a page the size is invalid, which layouts take as no wish at all.
    return currentWidget() ? currentWidget()->sizeHint().grownBy(contentsMargins()) : QSize();
}

QSize KFitStackedWidget::minimumSizeHint() const
{
    return currentWidget() ? currentWidget()->minimumSizeHint().grownBy(contentsMargins()) : QSize();
}
