/*
 * Draws small slide pictures and builds the dialogs that pick a slide or a custom show from a
 * list. KPlacePicker sets up the list, the buttons and two columns, and the derived dialogs add
 * their own widget to a column and choose the first row. Slide names are listed in presentation
 * order, so a row number doubles as the slide's index for both the preview and the result.
 */
#include "vyn/ui/dialogs/insert/place_pickers.h"

#include "core/app/style/style.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/ui/dialogs/insert/places.h"
#include "vyn/ui/dialogs/title_list.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QListWidget>
#include <QPushButton>
#include <QVBoxLayout>

KSlidePreview::KSlidePreview(const QSize &size, QWidget *parent)
    : QLabel(parent)
{
    setFixedSize(size);
    setAlignment(Qt::AlignCenter);
    setFrameShape(QFrame::StyledPanel);
}

void KSlidePreview::showSlide(ISlide *slide)
{
    if (!slide)
        return clear();
    // The picture is painted in device pixels and then marked with the same ratio, which keeps it
    // sharp on dense screens. At a ratio of 2, a width of 100 is painted with 200 pixels and still
    // takes up 100.
    const QSizeF room = QSizeF(contentsRect().size()) * devicePixelRatioF();
    QPixmap picture = QPixmap::fromImage(paintSlide(slide, getSlideSizeF(slide->getPresentation()).scaled(room, Qt::KeepAspectRatio).toSize()));
    picture.setDevicePixelRatio(devicePixelRatioF());
    setPixmap(picture);
}

KPlacePicker::KPlacePicker(const QString &title, const QString &label, const QStringList &names, QWidget *parent)
    : KxShellDialog(parent)
    , m_list(new TitleList(this))
    , m_left(new QVBoxLayout)
    , m_right(new QVBoxLayout)
{
    setWindowTitle(title);
    auto *caption = new QLabel(label, this);
    caption->setBuddy(m_list);
    m_list->addItems(names);
    m_list->setMinimumSize(KQIVStyle::dpiScaledSize({ 250, 200 }));
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, Qt::Vertical, this);
    // An empty list offers nothing to accept, so OK is disabled.
    buttons->button(QDialogButtonBox::Ok)->setEnabled(!names.isEmpty());
    m_left->addWidget(caption);
    m_left->addWidget(m_list, 1);
    m_right->addWidget(buttons);
    m_right->addStretch();
    auto *row = new QHBoxLayout(this);
    row->addLayout(m_left, 1);
    row->addLayout(m_right);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(m_list, &QListWidget::itemDoubleClicked, this, &QDialog::accept);
}

static QStringList slideNames(IPresentation *presentation)
{
    QStringList names;
    for (int i = 0; presentation->slides()->item(i); ++i)
        names.append(slideCaption(presentation, i));
    return names;
}

KxVynLinkToSlidesDlg::KxVynLinkToSlidesDlg(IPresentation *presentation, int first, QWidget *parent)
    : KPlacePicker(tr("Hyperlink to Slide"), tr("&Slide title:"), slideNames(presentation), parent)
    , m_preview(new KSlidePreview(KQIVStyle::dpiScaledSize({ 109, 74 }), this))
{
    m_right->addWidget(m_preview);
    // Connected before the first row is set below, so that this first choice already draws its
    // preview.
    connect(m_list, &QListWidget::currentRowChanged, this, [=](int row) { m_preview->showSlide(presentation->slides()->item(row)); });
    // Slide numbers count from 1 and rows from 0. Among five slides, 3 selects row 2, while 0 or 6
    // falls back to row 0.
    m_list->setCurrentRow(first >= 1 && first <= m_list->count() ? first - 1 : 0);
}

int KxVynLinkToSlidesDlg::selectedSlideNumber() const
{
    // With no current row, Qt reports -1, so the result is 0, which is no slide's number.
    return m_list->currentRow() + 1;
}

KxVynLinkToCustomShowsDlg::KxVynLinkToCustomShowsDlg(IPresentation *presentation, QWidget *parent)
    : KPlacePicker(tr("Link To Custom Show"), tr("C&ustom slide shows:"), customShowNames(presentation), parent)
    , m_returns(new QCheckBox(tr("&Show and return"), this))
{
    m_left->addWidget(m_returns);
    m_list->setCurrentRow(0);
}

void KxVynLinkToCustomShowsDlg::selectShow(const QString &name)
{
    // The whole name must match, including its case. An unknown name selects the first show
    // instead.
    const QList<QListWidgetItem *> found = m_list->findItems(name, Qt::MatchFixedString | Qt::MatchCaseSensitive);
    m_list->setCurrentRow(found.isEmpty() ? 0 : m_list->row(found.first()));
}

/// The list leaves these two to the dialog.
void KxVynLinkToCustomShowsDlg::keyPressEvent(QKeyEvent *event)
{
    const int step = event->key() == Qt::Key_Left ? -1 : event->key() == Qt::Key_Right ? 1 : 0;
    if (!step || !m_list->hasFocus())
        return KPlacePicker::keyPressEvent(event);
    // The bounds stop the selection at both ends: in a list of three, Right on row 2 stays there.
    m_list->setCurrentRow(qBound(0, m_list->currentRow() + step, m_list->count() - 1));
}

void KxVynLinkToCustomShowsDlg::setShowAndReturn(bool on)
{
    m_returns->setChecked(on);
}

bool KxVynLinkToCustomShowsDlg::isShowAndReturn() const
{
    return m_returns->isChecked();
}

QString KxVynLinkToCustomShowsDlg::selectedShowName() const
{
    // An empty list has no current item, and the name is then empty.
    return m_list->currentItem() ? m_list->currentItem()->text() : QString();
}
