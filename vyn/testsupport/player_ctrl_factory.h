#pragma once
// Starts a show as test programs want it, without anybody pressing a button.
#include "core/base/ptr.h"

struct IKPlayerControl;
struct IKPresentationInfo;
class KVPresentation;

namespace vyncore_unit_test {

/// The show ends with the factory.
class PlayerCtrlFactory {
public:
    explicit PlayerCtrlFactory(zbase::tv_stdptr<IKPresentationInfo> presentationInfo);
    ~PlayerCtrlFactory();
    PlayerCtrlFactory(const PlayerCtrlFactory &) = delete;

    /// Of 1024 by 768 pixels.
    long createPlayerCtrl();
    /// Null before that.
    zbase::tv_stdptr<IKPlayerControl> playerControl() const;

private:
    zbase::tv_stdptr<KVPresentation> m_presentation;
    zbase::tv_stdptr<IKPlayerControl> m_player;
};

}
