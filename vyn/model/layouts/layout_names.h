#pragma once
#include <QString>

/// In the language of the program. Layout types as files and scripts count them; 0: several. Empty for others.
QString layoutTypeName(int type);
