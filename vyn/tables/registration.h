#pragma once

void registerTableMarkup();
void registerTableControl();

/// Files and panes know tables. Once, by registerParts().
inline void registerTables()
{
    registerTableMarkup();
    registerTableControl();
}
