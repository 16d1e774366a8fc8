/*
 * Lets the user pick several pictures and puts one on each slide, beginning with the current one.
 * The files are read before the document is touched; then a single change walks the slides, adds
 * new ones past the end and inserts picture after picture. A failure on the way ends that change
 * with an error.
 */
#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/window/main_window.h"
#include "core/api/enums.h"
#include "core/drawing/picture_files.h"
#include "core/runtime/services.h"
#include "core/runtime/usage_reports.h"
#include "vyn/animation/timing/slide_transition.h"
#include "vyn/api/interfaces/faces.h"
#include "vyn/api/interfaces/selection.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/insert/picture_files.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/layouts/placeholder_transfer.h"
#include "vyn/model/slides/slide.h"

using zbase::tv_stdptr;

namespace {

/// One picture on each slide from the current one on, with new slides at the end when there are more pictures.
class KxInsertPicturesToMultiSlide : public KTriggerCommand {
public:
    using KTriggerCommand::KTriggerCommand;
    void update() override { setEnabled(!selection::slides().empty() && selection::mayChange()); }
    void onTriggered() override
    {
        const QStringList files = askForPictures(mainWindow(), QObject::tr("Insert Picture To Multiple Slides"));
        // Slide, presentation and selection are looked up after the dialog has closed, so they are
        // those of that moment.
        const auto page = selection::slide();
        auto *current = dynamic_cast<ISlide *>(page.get());
        IPresentation *presentation = selection::presentation();
        const auto info = selection::info();
        int index = 0;
        if (files.isEmpty() || !current || !presentation || !info || FAILED(presentation->slides()->indexOf(current, &index)))
            return;
        tv_stdptr<IKDrawingDataMgr> data;
        presentation->getDrawingDataManager(data.put());
        // A file that can't be read ends the command here, before the change begins.
        std::vector<drawing::PictureFile> pictures;
        if (drawing::readPictureFiles(files, data->pictureStore(), &pictures) != S_OK)
            return;
        // Nothing below names this object, but it lives until the function ends and so spans the
        // insertions.
        const drawing::ReadPictures known(files, std::move(pictures));
        // Either all of them, or everything stays as it was.
        const HRESULT hr = selection::change("Insert Picture", [&] {
            for (const QString &file : files) {
                // With 5 slides, the current one at index 3 and 4 pictures, two go to slides 3 and
                // 4. There is no slide 5, so new ones are made at 5 and 6, each with an inherited
                // transition.
                tv_stdptr<ISlide> slide;
                if ((FAILED(presentation->slides()->getItem(index, slide.put())) || !slide)
                    && (FAILED(newSlide(presentation, index, oldapi::vyLayoutText, slide.put())) || FAILED(inheritTransition(slide.get()))))
                    return E_FAIL;
                ++index;
                // insertPictureFile gets just the file, so the slide has to be selected before it
                // is called.
                info->SelectSlide(slide.get(), 0);
                if (FAILED(insertPictureFile(file)))
                    return E_FAIL;
            }
            return S_OK;
        });
        // Counted only when the whole change succeeded.
        if (hr == S_OK)
            ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("insert_drawing"), { { "pictures", QString::number(files.size()) } }, UsageShare::OfInstallations);
    }
};

const KCommandRegistration<KxInsertPicturesToMultiSlide, KxMainWindow> pictures(u"KxInsertPicturesToMultiSlide");

}
