/*
 * Lets scripts start a show without a window, fetch its pictures one by one and stop it.
 * KVOffscreenShow makes a new KOffscreenInterface for each Start that passes its checks, and
 * announces it through OffscreenShows once it plays, so that others can take its pictures. Since
 * those may end and delete it, it is held in a QPointer that the methods look at first.
 */
#include "vyn/show/video/offscreen_object.h"

#include "core/base/answer.h"
#include "vyn/api/interfaces/show.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/show/video/offscreen_interface.h"

#include <QPointer>

OffscreenShows &OffscreenShows::get()
{
    static OffscreenShows shows;
    return shows;
}

namespace {

class KVOffscreenShow : public KCoreObject<vynoldapi::OffscreenShow> {
    Z_MAP_BEGIN(KVOffscreenShow)
    Z_ITEM(vynoldapi::OffscreenShow)
    Z_ITEM(IKCoreObject)
    Z_MAP_END
public:
    explicit KVOffscreenShow(KVPresentation *presentation)
        : m_presentation(presentation)
    {
        _Create(presentation->application(), presentation);
    }
    void _OnDestroy() override
    {
        m_presentation = nullptr;
        end();
    }

    HRESULT Start(int32_t width, int32_t height, int32_t stepTime) override
    {
        if (width < 0 || height < 0 || stepTime < 1)
            return E_INVALIDARG;
        if (!m_presentation || (m_show && m_show->isPlaying()))
            return E_FAIL;
        // A show that has ended may still be here, so that its size can be read. It goes before
        // the next one comes.
        end();
        m_show = new KOffscreenInterface(m_presentation, { width, height });
        m_show->setDefaultStepTime(stepTime);
        const HRESULT hr = m_show->startPlay();
        if (SUCCEEDED(hr))
            Q_EMIT OffscreenShows::get().started(m_show);
        else
            end();
        return hr;
    }
    HRESULT Stop() override
    {
        if (!m_show)
            return S_FALSE;
        m_show->stopPlay();
        return S_OK;
    }
    HRESULT get_Playing(VARIANT_BOOL *result) override { return answer<VARIANT_BOOL>(result, m_show && m_show->isPlaying() ? VARIANT_TRUE : VARIANT_FALSE); }
    HRESULT get_Width(int32_t *result) override { return answer(result, m_show ? m_show->getContentSize().width() : 0); }
    HRESULT get_Height(int32_t *result) override { return answer(result, m_show ? m_show->getContentSize().height() : 0); }
    HRESULT get_TotalAutoAdvanceTime(int32_t *result) override { return answer(result, m_show ? m_show->getTotalAutoAdvanceTime() : 0); }
    HRESULT NextPicture(BSTR fileName, VARIANT_BOOL *result) override
    {
        if (!m_show || !result)
            return result ? E_FAIL : E_INVALIDARG;
        // The show moves on even when saving fails afterwards, so the next call gives the picture
        // after this one. With an empty name nothing is saved; past the end the call succeeds and
        // the result is false.
        const bool isThere = m_show->switchFrame();
        const QString path = bstrToQString(fileName);
        if (isThere && !path.isEmpty() && !m_show->getCurrentSurface().save(path))
            return E_FAIL;
        return answer<VARIANT_BOOL>(result, isThere ? VARIANT_TRUE : VARIANT_FALSE);
    }

private:
    void end()
    {
        if (!m_show)
            return;
        m_show->stopPlay();
        // Not a plain delete: the show may be waiting for an answer right now, and then it goes
        // later.
        m_show->destroy();
        m_show.clear();
    }

    KVPresentation *m_presentation; ///< null once it is closed
    QPointer<KOffscreenInterface> m_show; ///< whoever takes the pictures may end it
};

}

// The cast comes before the pointer turns into void *, so that out holds the address of the very
// interface under which registerShows enters this function.
HRESULT createOffscreenShow(KVPresentation *presentation, void **out)
{
    *out = static_cast<vynoldapi::OffscreenShow *>(zbase::KComObject<KVOffscreenShow>::create(presentation));
    return S_OK;
}
