#pragma once
// Text streams as layout, editing and automation see them.
#include "core/base/unknown.h"
#include "core/text/text_ids.h"

#include <QList>

class IKBlipAtom;
class IKDataLayer;
class IKDocument;
class IKTextEnv;
class IKTransactionTool;
class IKTextStyles;
class IKTxReadIterator;
class KFontTable;
class KAutoNum;
class KPlaceholderFilter;
class KTextFontBase;
class KTextParaBase;
class KTextRangeRegister;
struct IKFontTable;
struct IKTextFont;
struct IKTextPara;
namespace drawing {
class AbstractTextFrame;
class IThemeAgent;
}
namespace zav {
class KPropertyBag;
class KStyle;
class KStyleSheet;
}
