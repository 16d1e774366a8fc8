#pragma once

class TxLayout;
struct ITextStream;

/// True where it is plain without laying out lines that the text isn't higher; many texts are changed at once, and most have
/// plenty of room. False: nobody knows.
bool txIsSurelyWithin(const TxLayout &layout, ITextStream *text, double height);
