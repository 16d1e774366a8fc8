/*
 * Turns a text of slide numbers into ticks on a list of slide pictures and the ticks back into
 * such a text. pickSlideNumbers runs the dialog: tickedSlides reads the text it begins with, and
 * textOfNumbers writes the answer. Numbers here are those people see, beginning with the
 * presentation's first slide number, while rows of the list and slides of the document are counted
 * from 0.
 */
#include "vyn/ui/dialogs/print/slide_picker.h"

#include "core/app/dialog/message_box.h"
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "vyn/application/presentation/output/print_range_text.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/view/images/slide_image_generator.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QCoreApplication>
#include <QDialogButtonBox>
#include <QListWidget>
#include <QTimer>
#include <QVBoxLayout>

#include <algorithm>

QVector<int> tickedSlides(KVPresentation *presentation, const QString &text)
{
    QVector<int> numbers;
    KPrintRangeParser parser(presentation, text);
    // A text that can't be parsed gives no numbers, so the picker opens without ticks.
    if (!parser.parseAndApply(false))
        return numbers;
    for (const auto &[start, end] : parser.ranges()) {
        for (int number = std::min(start, end); number <= std::max(start, end); ++number)
            numbers.append(number);
    }
    // Ranges may overlap, and std::unique drops only neighbours that are equal, so sorting has to
    // come first. "5-3,4" gives 3,4,5,4, then 3,4,4,5, and in the end 3,4,5.
    std::sort(numbers.begin(), numbers.end());
    numbers.erase(std::unique(numbers.begin(), numbers.end()), numbers.end());
    return numbers;
}

QString textOfNumbers(const QVector<int> &numbers)
{
    QStringList parts;
    // Each round takes one unbroken run and goes on behind it. For 1,2,3,7 the first run ends at
    // index 2 and gives "1-3"; the next begins at index 3 and gives "7". The numbers must be
    // sorted and without doubles.
    for (int i = 0; i < numbers.size();) {
        int last = i;
        while (last + 1 < numbers.size() && numbers[last + 1] == numbers[last] + 1)
            ++last;
        parts += last > i ? QStringLiteral("%1-%2").arg(numbers[i]).arg(numbers[last]) : QString::number(numbers[i]);
        i = last + 1;
    }
    return parts.join(QLatin1Char(','));
}

QString pickSlideNumbers(KVPresentation *presentation, const QString &text, QWidget *parent)
{
    KxStyleDialog dialog(parent);
    dialog.setWindowTitle(QCoreApplication::translate("KxPrintPanel", "Choose Slides to Print"));
    auto *list = new QListWidget(&dialog);
    list->setViewMode(QListView::IconMode);
    list->setResizeMode(QListView::Adjust);
    list->setMovement(QListView::Static);
    list->setUniformItemSizes(true);
    KPresentation *document = presentation->coreDocument();
    // The slide keeps its proportions within 150 by 120: one of 960 by 540 becomes 150 by 84
    // before scaling for the screen.
    const QSize picture = getSlideSizeF(document).scaled(KQIVStyle::dpiScaledSize(QSize(150, 120)), Qt::KeepAspectRatio).toSize();
    list->setIconSize(picture);
    // White pictures of the final size hold the places, so the items needn't move when the real
    // ones arrive.
    QPixmap blank(picture);
    blank.fill(Qt::white);
    const auto [first, last] = slideNumbers(presentation);
    const QVector<int> ticked = tickedSlides(presentation, text);
    for (int number = first; number <= last; ++number) {
        auto *item = new QListWidgetItem(blank, QString::number(number), list);
        item->setCheckState(ticked.contains(number) ? Qt::Checked : Qt::Unchecked);
    }
    // The pictures come one by one, so that a long presentation doesn't wait for all of them.
    SlideImgGenerator generator(document, ImageView);
    QTimer painter;
    int next = 0;
    // One slide is painted per timeout, and with an interval of 0 that happens between other
    // events, so the dialog stays usable. The timer stops at the first index without a slide. The
    // lambda refers to locals, which outlive the modal loop below.
    QObject::connect(&painter, &QTimer::timeout, &dialog, [&] {
        ISlide *slide = document->slides()->item(next);
        if (!slide)
            return painter.stop();
        list->item(next++)->setIcon(QPixmap::fromImage(paintSlide(&generator, slide, picture)));
    });
    painter.start(0);

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, &dialog);
    QObject::connect(buttons, &QDialogButtonBox::accepted, &dialog, &QDialog::accept);
    QObject::connect(buttons, &QDialogButtonBox::rejected, &dialog, &QDialog::reject);
    // The whole picture ticks, not only its small box.
    QObject::connect(list, &QListWidget::itemDoubleClicked, &dialog, [](QListWidgetItem *item) {
        item->setCheckState(item->checkState() == Qt::Checked ? Qt::Unchecked : Qt::Checked);
    });
    auto *column = new QVBoxLayout(&dialog);
    column->addWidget(list);
    column->addWidget(buttons);
    dialog.resize(KQIVStyle::dpiScaledSize(QSize(720, 520)));
    if (runModal(&dialog) != QDialog::Accepted)
        return {};
    QVector<int> numbers;
    for (int i = 0; i < list->count(); ++i) {
        // Row i stands for slide number first + i: with a first number of 5, row 2 is slide 7.
        if (list->item(i)->checkState() == Qt::Checked)
            numbers.append(first + i);
    }
    // Null is kept for Cancel, so a confirmed dialog without ticks must answer with a string that
    // isn't null.
    return numbers.isEmpty() ? QString(QLatin1String("")) : textOfNumbers(numbers);
}
