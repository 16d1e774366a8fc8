#include "vyn/ui/panes/reuse/reuse_pane.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/style/draw_help.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/main_window.h"
#include "core/layer/format_guard.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/insert_slides.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/galleries/design/slide_pictures.h"

#include <QCheckBox>
#include <QComboBox>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QPainter>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

const QString kRecentKey = QStringLiteral("ReuseSlideRecentFiles/LocalFiles");
constexpr int MostRecent = 25;

class SlideItem : public KGalleryModelAbstractItem {
public:
    SlideItem(KReusedSlidesModel *model, ISlide *slide, int number)
        : KGalleryModelAbstractItem(model)
        , slide(slide)
        , number(number)
    {
        const QString title = slideTitleText(slide);
        setText(title.isEmpty() ? KxVynReuseSlidesPane::tr("Slide %1").arg(number) : QStringLiteral("%1. %2").arg(number).arg(title));
        setDetail(text());
    }
    QSize sizeHint(ViewType) const override { return { px(136), px(102) }; }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QRect place(rect.left() + px(6), rect.top() + px(6), rect.width() - px(12), px(70));
        zpt::PainterExt picture(painter);
        static_cast<KReusedSlidesModel *>(model())->pictures().DrawPicture(&picture, {}, number, place, true);
        KDrawHelper::drawBorder(painter, place, KAppSkin::instance()->colors().line);
        const QRect line(rect.left() + px(4), place.bottom() + px(3), rect.width() - px(8), px(18));
        KDrawHelpFunc::drawColorText(painter, line, Qt::AlignCenter, painter->fontMetrics().elidedText(text(), Qt::ElideRight, line.width()),
            KAppSkin::instance()->colors().text);
    }

    ISlide *const slide;
    const int number;
};

ISlide *slideAt(const KGalleryAbstractModel &model, int index)
{
    const auto *item = dynamic_cast<SlideItem *>(model.element(index));
    return item ? item->slide : nullptr;
}

}

// ---- The slides

KReusedSlidesModel::KReusedSlidesModel(QObject *parent)
    : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
{
    m_painting.setSingleShot(true);
    connect(&m_painting, &QTimer::timeout, this, &KReusedSlidesModel::paintNext);
}

void KReusedSlidesModel::show(ScratchPresentation *source)
{
    m_painting.stop();
    clear();
    m_pictures = {};
    for (int i = 0; ISlide *slide = source ? source->document()->slides()->item(i) : nullptr; ++i)
        addElement(new SlideItem(this, slide, i + 1));
    setDirty(false);
    changed();
    m_painting.start(0);
}

void KReusedSlidesModel::paintNext()
{
    for (int i = 0; i < count(); ++i) {
        auto *item = static_cast<SlideItem *>(element(i));
        if (m_pictures.hasDesign({}, item->number))
            continue;
        m_pictures.AddDesign(item->slide, {}, item->number, QSize(px(124), px(70)) * qApp->devicePixelRatio());
        item->statusChanged();
        return m_painting.start(0);
    }
}

// ---- The pane

KxVynReuseSlidesPane::KxVynReuseSlidesPane(QWidget *parent)
    : QWidget(parent)
    , m_slides(this)
    , m_files(new QComboBox(this))
    , m_count(new QLabel(this))
    , m_withDesign(new QCheckBox(tr("Paste with &format"), this))
{
    auto *text = new QLabel(tr("Please select the inserted slide from the following presentation"), this);
    text->setWordWrap(true);
    auto *browse = new QPushButton(tr("Select &Files"), this);
    m_files->setEditable(true);
    m_files->setInsertPolicy(QComboBox::NoInsert);
    m_files->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    auto *slides = new KScrollGalleryView(&m_slides, {}, this);
    slides->setGalleryViewWidth(px(300));
    m_withDesign->setChecked(true);
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(12), px(8), px(12), px(12));
    column->addWidget(text);
    column->addWidget(m_files);
    column->addWidget(browse, 0, Qt::AlignLeft);
    column->addWidget(m_count);
    column->addWidget(slides, 1);
    column->addWidget(m_withDesign);
    fillRecent();
    connect(browse, &QPushButton::clicked, this, &KxVynReuseSlidesPane::browse);
    connect(m_files, QOverload<int>::of(&QComboBox::activated), this, [this](int index) { open(m_files->itemData(index).toString()); });
    connect(m_files->lineEdit(), &QLineEdit::returnPressed, this, [this] {
        if (m_files->findText(m_files->currentText()) < 0)
            open(m_files->currentText());
    });
    connect(&m_slides, &KGalleryAbstractModel::indexClicked, this, [this](int index) { insert({ slideAt(m_slides, index) }); });
}

void KxVynReuseSlidesPane::fillRecent()
{
    m_files->clear();
    for (const QString &path : KxSettings().value(kRecentKey).toStringList()) {
        const QFileInfo file(path);
        if (file.isFile())
            m_files->addItem(QStringLiteral("%1 (%2)").arg(file.fileName(), file.path()), path);
    }
    m_files->setCurrentIndex(-1);
}

void KxVynReuseSlidesPane::browse()
{
    const QString path = askForFile(this, tr("Reuse Slides"),
        { tr("Presentations (*.pptx *.pptm *.ppsx *.ppsm *.potx *.potm *.ppt *.pps *.pot)"), tr("All Files (*)") });
    if (!path.isEmpty())
        open(path);
}

void KxVynReuseSlidesPane::open(const QString &path)
{
    auto source = std::make_unique<ScratchPresentation>();
    if (path.isEmpty() || FAILED(source->read(path, KVApplication::getInstance()->activePresentation()))) {
        KxApplication::messageBox(tr("The slides of this file can't be read."), {}, BoxWarning);
        return;
    }
    m_slides.show(source.get());
    m_source = std::move(source);
    m_count->setText(tr("Total number of slides: %1").arg(m_slides.count()));

    KxSettings settings;
    QStringList paths = settings.value(kRecentKey).toStringList();
    paths.removeAll(path);
    paths.prepend(path);
    settings.setValue(kRecentKey, QStringList(paths.mid(0, MostRecent)));
    fillRecent();
    m_files->setCurrentIndex(m_files->findData(path));

    for (int i = 0; i < m_slides.count(); ++i) {
        auto *menu = new KListCommand(KxApplication::findRelativeMainWindowX(this), m_slides.element(i));
        const auto add = [&](const QString &name, std::function<void()> run) {
            auto *entry = new KTriggerCommand(menu->host(), menu);
            entry->setText(name);
            connect(entry, &KCommand::triggered, this, run);
            menu->addSubCommand(entry);
        };
        ISlide *slide = slideAt(m_slides, i);
        const auto applyTheme = [this, slide](const DesignUse &use) {
            changeInStep(KxApplication::coreApplication(), tr("Modify Theme"), [&] {
                const std::vector<ISlide *> selected = selection::slides();
                applyDesign(dynamic_cast<KPresentation *>(selection::presentation()), masterOf(slide), use, { selected.begin(), selected.end() });
            });
        };
        add(tr("&Insert slide"), [=] { insert({ slide }); });
        add(tr("Insert &all slides"), [=] { insert(allSlides()); });
        add(tr("Apply &theme to all slides"), [=] { applyTheme(kDesignForAll); });
        add(tr("Apply theme to &selected slides"), [=] { applyTheme(kDesignForSelection); });
        m_slides.element(i)->setContextMenuCommand(menu);
    }
}

std::vector<ISlide *> KxVynReuseSlidesPane::allSlides() const
{
    std::vector<ISlide *> all;
    for (int i = 0; i < m_slides.count(); ++i)
        all.push_back(slideAt(m_slides, i));
    return all;
}

void KxVynReuseSlidesPane::insert(const std::vector<ISlide *> &slides)
{
    if (!showsSlides() || isActiveDocumentReadOnly())
        return;
    insertBehindSelection(slides.size() > 1 ? tr("Insert All Slides") : tr("Insert Slide"), [&](IPresentation *presentation, int position) {
        return insertSlides(slides, dynamic_cast<KPresentation *>(presentation), position, m_withDesign->isChecked());
    });
}

// ---- Its command

namespace {

class KxVynReuseSlidesCommand : public KxTaskPaneCommand {
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
    bool hasOwnDock() const override { return true; }
    QWidget *createExtendedWidget(QWidget *parent) override { return new KxVynReuseSlidesPane(parent); }
};
const KCommandRegistration<KxVynReuseSlidesCommand, KxMainWindow> reuse(u"KxVynReuseSlidesCommand");

}
