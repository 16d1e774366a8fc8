#pragma once

/// What AbstractModel::getModelType answers. A slide's model type equals its layer type.
namespace ModelType {
enum : int {
    ChildCanvas = 0, ///< a chart, or whatever holds a canvas of its own
    DrawingKind4 = 4,
    SmartArt = 5,
    DrawingKind7 = 7,
    SmartArtShape = 8,
    Table = 10,
    TableCell = 11,
    TextFrame = 12,
    OutlineTextFrame = 13,
    WebExtension = 16,
    ChartTitle = 17,
    ChartUserShapeTree = 18,
    ChartUserShape = 21,
    ChartUserGroup = 22,
    ChartAxis = 39,
    ChartDataLabels = 48,
    ChartDataLabelText = 49,

    Document = 0x10000,
    SlideContainer = 0x10001,
    Slide = 0x10002,
    SlideMaster = 0x10003,
    SlideLayout = 0x10004,
    HandoutMaster = 0x10005,
    NotesMaster = 0x10006,
    NotesPage = 0x10007,
    ShapeTree = 0x10008,
    Background = 0x10009,
    GroupShape = 0x1000A,
    IndividualShape = 0x1000B,
    DrawnShape = 0x1000C,
};
}

/// What AbstractLayer::getLayerType answers.
namespace LayerType {
enum : int {
    ShapeTree = 0,
    Table = 1,
    SmartArtShapeTree = 3,
    SmartArt = 4,
    SmartArtTextFrame = 6,
    TextFrame = 8, ///< also of table cells
    Chart = 10,
    WebExtension = 12,
    WebExtensionOsr = 13, ///< the same, drawn off-screen
    ChartShapeTree = 14,
    ChartUserShapeTree = 15,
    ChartTextFrame = 16,
    ChartElement = 17,

    Document = 0x10000,
    SlideContainer = 0x10001,
    Slide = 0x10002,
    SlideMaster = 0x10003,
    SlideLayout = 0x10004,
    HandoutMaster = 0x10005,
    NotesMaster = 0x10006,
    NotesPage = 0x10007,
};

/// Layers that only presentations have.
constexpr bool isPresentation(int type)
{
    return type >> 16 == 1;
}
/// A slide, a notes page or one of the masters and layouts.
constexpr bool isSlideKind(int type)
{
    return type >= Slide && type <= NotesPage;
}
constexpr bool isMasterKind(int type)
{
    return type >= SlideMaster && type <= NotesMaster;
}
}
