#pragma once

class ViewHost;

/// Lets the user measure in every view of a planning window, whose 2-D items are a TItem2DCollection.
void RegisterMeasuring(ViewHost& host);
