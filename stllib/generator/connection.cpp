/*
 * Keeps the measures of each connection in one table and turns both halves of the joint from them.
 * CutSocket finishes an implant or analog from its platform inwards, and TurnPlug starts an
 * abutment that fits there. Since both read the same Fit, a changed measure moves both sides
 * together.
 */
#include "stllib/generator/connection.h"

namespace generic {

const Fit& FitOf(Connection connection) {
    // The rows follow the order of Connection, which is the index, and the columns that of Fit.
    // The outside hexagon has no mouth or seat, and its branches don't read those zeros.
    static const Fit kFits[] = {{1.20, 1.00, 1.2, 0.85, 2.4, 0.65, 1.35},
                                {1.50, 1.25, 1.4, 1.08, 3.0, 0.80, 1.65},
                                {1.55, 1.43, 0.2, 1.21, 2.1, 0.85, 1.75},
                                {0.00, 0.00, 0.0, 1.35, 0.7, 0.90, 2.05, true}};
    return kFits[static_cast<int>(connection)];
}

double ConnectorHeight(Connection connection) {
    const Fit& fit = FitOf(connection);
    return fit.outside ? fit.flatEnd : 0;
}
double Engagement(Connection connection) {
    const Fit& fit = FitOf(connection);
    return fit.outside ? 0 : fit.flatEnd;
}

void CutSocket(Lathe& lathe, const Fit& fit, double rim, double depth) {
    // The caller's surface must already have come up to the platform at 0; from the rim it goes
    // inwards and ends closed at -depth - 0.3.
    lathe.To(rim, 0);
    if (fit.outside) {
        lathe.To(Hexagon(fit.flat), 0);
        // The hexagon's top edge is bevelled over the last 0.12, then the surface turns down into
        // the bore.
        lathe.To(Hexagon(fit.flat), fit.flatEnd - 0.12);
        lathe.To(fit.flat - 0.06, fit.flatEnd);
        lathe.To(fit.screw + 0.1, fit.flatEnd);
        lathe.To(fit.screw, fit.flatEnd - 0.15);
    } else {
        lathe.To(fit.mouth, 0);
        lathe.To(fit.seat, -fit.seatEnd);
        lathe.To(Hexagon(fit.flat), -fit.seatEnd - 0.05);
        lathe.To(Hexagon(fit.flat), -fit.flatEnd - 0.1);
        lathe.To(fit.screw, -fit.flatEnd - 0.25);
    }
    lathe.To(fit.screw, -depth);
    lathe.EndClosed(-depth - 0.3);
}

void TurnPlug(Lathe& lathe, const Fit& fit) {
    const double bore = fit.screw + 0.1;
    if (fit.outside) {
        // A hexagonal pocket over the implant's hexagon.
        lathe.StartOpen(bore, fit.flatEnd + 0.1);
        lathe.To(Hexagon(fit.flat + 0.03), fit.flatEnd + 0.1);
        lathe.To(Hexagon(fit.flat + 0.03), 0);
    } else {
        // The plug stops 0.1 short of the socket's hexagon and is 0.01 to 0.02 slimmer along its
        // fitting faces. The open start is what Bore joins later.
        lathe.StartOpen(bore, -fit.flatEnd);
        lathe.To(Hexagon(fit.flat - 0.1), -fit.flatEnd);
        lathe.To(Hexagon(fit.flat - 0.02), -fit.flatEnd + 0.1);
        lathe.To(Hexagon(fit.flat - 0.02), -fit.seatEnd - 0.1);
        lathe.To(fit.seat - 0.01, -fit.seatEnd);
        lathe.To(fit.mouth - 0.01, 0);
    }
    lathe.To(fit.platform, 0);
}

}  // namespace generic
