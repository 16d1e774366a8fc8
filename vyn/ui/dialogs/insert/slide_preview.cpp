/*
 * Draws a slide into a label of fixed size and lets people pick one slide from a list beside such
 * a preview. askForSlide builds its dialog on the stack, fills the list in the order of the slides
 * and runs it modally. Rows and slides share their index, so the chosen row is the answer, and a
 * change of row redraws the preview.
 */
#include "vyn/ui/dialogs/insert/slide_preview.h"

#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/ui/dialogs/insert/places.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QDialog>
#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QListWidget>

KSlidePreview::KSlidePreview(QWidget *parent)
    : QLabel(parent)
{
    setFixedSize(px(192), px(144));
    setAlignment(Qt::AlignCenter);
}

void KSlidePreview::showSlide(ISlide *slide)
{
    if (!slide)
        return setPixmap({});
    // The picture is painted in real pixels and then told its ratio. For a label of 192 by 144 at
    // ratio 2, a 16:9 slide is painted at 384 by 216 and takes up 192 by 108.
    const QSizeF size = slideSize(slide->getPresentation()).scaled(QSizeF(this->size()) * devicePixelRatioF(), Qt::KeepAspectRatio);
    QPixmap picture = QPixmap::fromImage(paintSlide(slide, size.toSize()));
    picture.setDevicePixelRatio(devicePixelRatioF());
    setPixmap(picture);
}

int askForSlide(QWidget *parent, const QString &title, IPresentation *presentation)
{
    QDialog dialog(parent);
    dialog.setWindowTitle(title);
    auto *list = new QListWidget(&dialog);
    auto *preview = new KSlidePreview(&dialog);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, &dialog);
    auto *row = new QHBoxLayout;
    row->addWidget(list, 1);
    row->addWidget(preview);
    auto *column = new QVBoxLayout(&dialog);
    column->addLayout(row);
    column->addWidget(buttons);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    QObject::connect(list, &QListWidget::itemDoubleClicked, &dialog, &QDialog::accept);
    // Connected before the list is filled, so that choosing the first row below already shows its
    // slide.
    QObject::connect(list, &QListWidget::currentRowChanged, preview, [=](int i) { preview->showSlide(presentation->slides()->item(i)); });
    // The loop ends at the first index for which there is no slide.
    for (int i = 0; presentation->slides()->item(i); ++i)
        list->addItem(nameOfSlide(presentation, i));
    list->setCurrentRow(0);
    // Without slides the current row is -1, so OK then answers the same as Cancel.
    return runModal(&dialog) == QDialog::Accepted ? list->currentRow() : -1;
}
