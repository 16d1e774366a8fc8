/*
 * Gives names to the types of animation records and holds the word lists that turn numbers in them
 * into attribute values. The importer looks records up by these types and passes a stored number
 * to a list as its index, so the order of the entries is the mapping itself. An entry must
 * therefore not be moved, nor one put in before others.
 */
#pragma once
// The records of animations.
namespace ppt {

enum TimeRecord {
    RtBuildList = 0x2B02,
    RtBuildAtom = 0x2B03,
    RtChartBuild = 0x2B04,
    RtDiagramBuild = 0x2B06,
    RtTextBuild = 0x2B08,
    RtTextBuildAtom = 0x2B09,
    RtBuildLevel = 0x2B0A,
    RtTargetShape = 0x2AFB,
    RtTargetPage = 0x2B01,
    RtCondition = 0xF125,
    RtNodeAtom = 0xF127,
    RtConditionAtom = 0xF128,
    RtModifier = 0xF129,
    RtBehavior = 0xF12A,
    RtAnimate = 0xF12B,
    RtAnimateColor = 0xF12C,
    RtFilter = 0xF12D,
    RtMotion = 0xF12E,
    RtRotation = 0xF12F,
    RtScale = 0xF130,
    RtSet = 0xF131,
    RtCommand = 0xF132,
    RtBehaviorAtom = 0xF133,
    RtAnimateAtom = 0xF134,
    RtTarget = 0xF13C,
    RtProperties = 0xF13D,
    RtNames = 0xF13E,
    RtKeys = 0xF13F,
    RtIterate = 0xF140,
    RtSequenceAtom = 0xF141,
    RtValue = 0xF142,
    RtKey = 0xF143,
    RtNode = 0xF144,
    RtSubNode = 0xF145,
};
/// The atom of a behaviour has a number ten above that of the behaviour.
constexpr int kAtomOf = RtAnimateAtom - RtAnimate;

// What numbers stand for, in their order.
namespace words {
// The empty first entry makes number 0 yield no attribute, as the importer leaves out empty words.
constexpr const char *Restarts[] = { "", "always", "whenNotActive", "never" };
constexpr const char *Fills[] = { "", "remove", "freeze", "hold", "transition" };
constexpr const char *Classes[] = { "", "entr", "exit", "emph", "path", "verb", "mediacall" };
constexpr const char *Kinds[] = { "", "clickEffect", "withEffect", "afterEffect", "mainSeq", "interactiveSeq", "clickPar",
    "withGroup", "afterGroup", "tmRoot" };
// Here 0 is a real word, so a stored 0 is written out as "sameClick".
constexpr const char *Masters[] = { "sameClick", "lastClick", "nextClick" };
constexpr const char *Events[] = { "", "onBegin", "onEnd", "begin", "end", "onClick", "onDblClick", "onMouseOver", "onMouseOut",
    "onNext", "onPrev", "onStopAudio" };
constexpr const char *Nodes[] = { "first", "last", "all" };
// Entry 0 means the shape as a whole; the importer writes no iteration for it.
constexpr const char *Units[] = { "el", "wd", "lt" };
constexpr const char *Additives[] = { "base", "sum", "repl", "mult", "none" };
constexpr const char *Modes[] = { "discrete", "lin", "fmla" };
constexpr const char *Values[] = { "str", "num", "clr" };
constexpr const char *Commands[] = { "evt", "call", "verb" };
constexpr const char *Builds[] = { "allAtOnce", "p", "cust", "whole" };
constexpr const char *ChartBuilds[] = { "allAtOnce", "series", "category", "seriesEl", "categoryEl" };
}

}
