/*
 * Lists the interval types' members for scripts. Lerp and Rndom are BoolInterval's own; the other
 * three inherit them from Kel::Interval.
 */
#include "ui/forscripts/KelValues.h"

CLASS_MEMBERS(BoolInterval, void, CONSTRUCTOR(), origin, destination, Lerp, Rndom)
CLASS_MEMBERS(FloatInterval, void, CONSTRUCTOR(), origin, destination, Lerp, Rndom, PROPERTY(Zero), PROPERTY(One))
CLASS_MEMBERS(Vector3Interval, void, CONSTRUCTOR(), origin, destination, Lerp, Rndom, PROPERTY(Zero), PROPERTY(One))
CLASS_MEMBERS(ColorInterval, void, CONSTRUCTOR(), origin, destination, Lerp, Rndom, PROPERTY(White), PROPERTY(Balck))
