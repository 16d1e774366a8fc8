#pragma once
#include "core/base/com_object.h"
#include "vyn/api/interfaces/player.h"
#include "vyn/application/presentation/show/session_host.h"

#include <vector>

class KVPresentation;
struct INamedSlideShow;
struct INamedSlideShows;
struct IKView;
struct IPresentation;
struct ISlideShowSettings;

class KShowSlides : public IKShowSlides {
    Z_MAP_BEGIN(KShowSlides)
    Z_ITEM(IKShowSlides)
    Z_MAP_END
public:
    /// What the settings of the show say; all slides when they say nothing that makes sense.
    void fillShowSlides(IPresentation *presentation, ISlideShowSettings *settings);

    bool addNamedShow(IPresentation *presentation, INamedSlideShow *show);

    int GetCount() override { return int(m_slides.size()); }
    HRESULT GetSlide(int index, ISlide **out) override;
    HRESULT RemoveSlide(int index) override;
    HRESULT AddSlide(ISlide *slide) override;
    int GetRange() override { return m_range; }
    QString GetShowName() override { return m_name; }

protected:
    KShowSlides() = default;
    virtual ~KShowSlides() = default;

private:
    std::vector<zbase::tv_stdptr<ISlide>> m_slides;
    int m_range = AllSlides;
    QString m_name;
};

/// A show of a whole presentation, as its settings and those of the program say.
class KPlayerCtrlPara : public IKPlayerCtrlPara {
    Z_MAP_BEGIN(KPlayerCtrlPara)
    Z_ITEM(IKPlayerCtrlPara)
    Z_ITEM(IKPlayParameter)
    Z_MAP_END
public:
    /// The presentation outlives the show.
    HRESULT setup(KVPresentation *presentation);
    /// Instead of the slides that the settings name; E_FAIL without such a show.
    HRESULT chooseShow(const QString &name);
    /// For somebody who reads alone; else full screen.
    bool isInWindow() const { return m_inWindow && m_advanceMode != Rehearsal; }
    void setInWindow() { m_inWindow = true; }
    /// The pane of a document window that the show fills. It outlives the show.
    void setPane(IKView *pane) { m_pane = pane; }
    /// The speaker has a view of his own, even on the display of the show.
    bool wantsPresenterView() const { return m_wantsPresenterView; }
    void setWantsPresenterView() { m_wantsPresenterView = true; }
    /// Rehearsals wait for the speaker and come once.
    void setAdvanceMode(int mode) { m_advanceMode = mode; }

    void setRecordsNarration(bool on) { m_recordsNarration = on; }
    bool RecordsNarration() override { return m_recordsNarration; }

    HRESULT QueryObject(const GUID &id, void **out) override;
    int GetControlValue() override { return m_controlValue; }
    void SetControlValue(int index) override { m_controlValue = index; }
    bool IsLoopUntilStopped() override { return m_loops && m_advanceMode != Rehearsal; }
    int GetAdvanceMode() override { return m_advanceMode; }
    int GetShowType() override { return m_advanceMode == Rehearsal ? BySpeaker : m_showType; }
    int GetRestartTime() override { return m_restartTime; }
    uint32_t GetPenColor() override { return m_penColor; }
    bool GetBlackSlideAtEnd() override { return m_blackAtEnd; }
    bool GetRightClickMenu() override { return m_rightClickMenu; }
    HRESULT GetShowSlides(IKShowSlides **out) override;
    QStringList GetNamedShows() override;
    HRESULT GetNamedShow(const QString &name, IKShowSlides **out) override;
    QString GetDocumentPath() override;
    bool ShowsWithoutAnimation() override { return m_withoutAnimation; }
    bool ShowsWithoutNarration() override { return m_withoutNarration; }

protected:
    KPlayerCtrlPara() = default;
    virtual ~KPlayerCtrlPara() = default;

private:
    void readSettings(ISlideShowSettings *settings);

    bool m_recordsNarration = false;

    KVPresentation *m_presentation = nullptr;
    IKView *m_pane = nullptr;
    zbase::tv_stdptr<KShowSlides> m_slides;
    zbase::tv_stdptr<KSldShowSessionHost> m_host;
    int m_controlValue = -1;
    int m_advanceMode = ByTime, m_showType = BySpeaker;
    int m_restartTime = 0;
    uint32_t m_penColor = 0xFFFF0000;
    bool m_loops = false, m_withoutAnimation = false, m_withoutNarration = false, m_inWindow = false, m_wantsPresenterView = false;
    bool m_blackAtEnd = true, m_rightClickMenu = true;
};
