#pragma once
#include "core/base/com_object.h"
#include "vyn/api/interfaces/presentation_info.h"
#include "vyn/ui/online/newslide/newslide_api.h"
#include "vyn/ui/online/newslide/presentation_info.h"
#include "vyn/ui/online/pages/web_widget.h"

#include <QPointer>

class KCommand;
class KVPresentation;

enum ScreenType { NarrowScreen = 1, WideScreen = 2 };
/// Slides of the active presentation; wide without one.
ScreenType screenType();

/// A page that offers slides, in the pop-up of New Slide. Its address is the setting "slidesPage", or the add-on for designs
/// brings it along; slides that it hands over come from the service "slides".
class KxNewSlideWebGalleryView : public KxBeautifyCommonWebWidget, private zbase::KFakeUnknown<IPresentationEvent> {
    Q_OBJECT
public:
    /// owner: opens it, and tells from where.
    KxNewSlideWebGalleryView(KCommand *owner, QWidget *parent);
    ~KxNewSlideWebGalleryView() override;
    static bool isAvailable();

    QHash<QString, KxWebViewContainer::Method> methods() override;
    using KxBeautifyCommonWebWidget::closePopup;

    /// Sends the design of the slide; the page gets the name by which its service knows that. asks: whether people agree.
    void uploadFile(bool asks);
    void stopUploadFile();

public Q_SLOTS:
    void onUpdateWidgetSize() override;

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;
    QString startScript() const override;

private:
    HRESULT OnPresentationEvent(IPresentationEventHost *host, uint32_t event, ZVALUE argument) override;
    void listenTo(KVPresentation *presentation);
    void sendTabChange();
    QString entranceScript() const;

    KxNewSlideJsApi m_api;
    const QPointer<KCommand> m_owner;
    bool m_isSeen = false;
    KVPresentation *m_presentation = nullptr; ///< that it hears
    bool m_layoutsChanged = true; ///< while nobody saw it
    int m_lastMaster = -1;
};
