/*
 * Declares the control of one show, which holds its view and the state it has reached.
 */
#pragma once
#include "core/base/com_object.h"
#include "vyn/api/interfaces/player.h"

class KShowView;

class KPlayerControl : public IKPlayerControl {
    Z_MAP_BEGIN(KPlayerControl)
    Z_ITEM(IKPlayerControl)
    Z_MAP_END
public:
    HRESULT prepare() override;
    HRESULT createView(int kind, IKPlayParameter *parameter, vynoldapi::SlideShowView **out) override;
    HRESULT windowReady() override;
    HRESULT showReady() override;
    HRESULT play(int mode) override;
    HRESULT stop() override;

protected:
    KPlayerControl();
    virtual ~KPlayerControl();

private:
    /* In the order of a show: Ready needs Prepared and a view, Playing needs Ready, and stop goes
       to Ended from wherever it is. */
    enum State { Made, Prepared, Ready, Playing, Ended };
    HRESULT advance(State from, State to);

    zbase::tv_stdptr<KShowView> m_view;
    State m_state = Made;
};
