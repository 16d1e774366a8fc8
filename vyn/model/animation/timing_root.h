#pragma once
#include "core/base/unknown.h"

#include <QVariant>

#include <set>

/// What nodes of a time line say, by the numbers that comparison and files of an older kind know.
enum AnimationProperty {
    propAnimRestart = 1,
    propAnimFill = 2,
    propAnimDuration = 3, ///< milliseconds; -1 when it doesn't end, or takes as long as what lies in it
    propAnimNodeType = 4, ///< AnimationNodeKind
    propAnimMasterRel = 6,
    propAnimPresetClass = 7,
    propAnimPresetSubType = 8,
    propAnimPresetID = 9, ///< as scripts count presets
    propAnimTextEnd = 10,
    propAnimTextStart = 11,
    propAnimAfterEffect = 12,
    propAnimTextInReverse = 13,
    propAnimTextUnitEffect = 14,
    propAnimTextInterval = 15,
    propAnimAccelerate = 17,
    propAnimDecelerate = 18,
    propAnimAutoReserve = 19,
    propAnimRepeateCount = 20, ///< -1: without an end
    propAnimSpeed = 21,
    propAnimConcurrent = 23,
    propAnimNextAction = 24,
    propAnimAdditive = 26,
    propAnimCalcmode = 27,
    propAnimValueType = 28,
    propAnimColorSpace = 33,
    propAnimColorDirection = 34,
    propAnimTransition = 35,
    propAnimFilterEffectType = 37,
    propAnimFilterEffectSubType = 38,
    propAnimVolume = 40,
    propAnimMute = 41,
    propAnimHideWhenStopped = 43,
    propAnimOverride = 45,
    propAnimCmdType = 46,
    propAnimOrigin = 47,
    propAnimPathEditMode = 48,
    propAnimGroupID = 49,
    propAnimTriggerType = 50,
    propAnimAttributeName = 52,
    propAnimByX = 53,
    propAnimByY,
    propAnimFromX,
    propAnimFromY,
    propAnimToX,
    propAnimToY,
    propAnimDisplay = 61,
    propAnimEndAfterSlide = 62,
    propAnimPathAngle = 63,
    propAnimPathRcenterX = 64,
    propAnimPathRcenterY = 65,
    propAnimRepeatDuration = 72,
    propAnimCmd = 100,
    propAnimPath = 101,
    propAnimPathPointTypes = 102,
    propAnimFilterPropertyList = 103,
    propAnimTimeFilter = 104,
    propAnimEventFilter = 105,
    propAnimBy = 107,
    propAnimTo = 108,
    propAnimFrom = 109,
    propAnimRuntimeContext = 110,
    propAnimTargetElement = 200, ///< the id of a shape

    // Lists of nodes, for GetChild.
    propAnimBegin = 202,
    propAnimEnd = 203,
    propAnimPrev = 204,
    propAnimNext = 205,
    propAnimPoints = 208,
    propAnimEnhancements = 209, ///< what follows an effect, and its sound

    // Of points and conditions.
    propPointTime = 300, ///< thousandths
    propPointValue,
    propPointFormula,
    propConditionEvent,
    propConditionDelay, ///< milliseconds; -1: it waits for its event
    propConditionShape,
};

enum AnimationNodeKind {
    NodeEffect = 1,
    NodeVideo = 9,
    NodeAudio = 10,
    NodeInteractiveSequence = 11,
    NodeTimeLine = 18,
    NodeMainSequence = 24,
    NodeMotion = 26,
    NodeColor,
    NodeScale,
    NodeRotation,
    NodeValues, ///< of a property, through its points
    NodeCommand,
    NodeFilter,
    NodeSet
};

/// A node of a slide's time line. It holds no timing of its own: it reads what the slide says now, and fails once the node is
/// gone.
struct IKTimeNode : IUnknown {
    /// S_FALSE: nothing says so, and out has what holds then.
    virtual HRESULT GetProperty(int id, QVariant *out) = 0;
    /// Within the caller's step. E_INVALIDARG for what such a node can't say.
    virtual HRESULT SetProperty(int id, const QVariant &value) = 0;
    /// list: 0 for what it plays, else the property that holds nodes.
    virtual HRESULT GetChildCount(int *out, int list = 0) = 0;
    virtual HRESULT GetChild(IKTimeNode **out, int index, int list = 0) = 0;
};
Z_IID(IKTimeNode, "13B8409F-C01D-4D53-A3C5-7DACC86B5D5E")

struct ITimingRoot : IUnknown {
    /// The main sequence, those that a click on a shape begins, then videos and sounds.
    virtual HRESULT GetTimeLine(IKTimeNode **out) = 0;
    /// For ways of shapes that have a place of their own, within the caller's step. Ways are parts of the slide's width and height.
    /// shapes: their ids; all without any.
    virtual HRESULT ScaleWays(double x, double y, const std::set<unsigned> &shapes = {}) = 0;
};
Z_NAMED_IID(ITimingRoot)
