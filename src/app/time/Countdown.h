#pragma once

// Seconds until an end. It is a moment: they pass also while the device sleeps, and while nobody looks.
//
//     detail.dayTicketCountdown = 60;
//     if (detail.dayTicketCountdown > 0) label->CountDown(detail.dayTicketCountdown, …);

class Countdown {
public:
    Countdown(float seconds = 0);
    operator float() const;

private:
    // The app's time stands still when it sleeps, and only in a driven run is it ahead: the earlier end counts.
    double appEnd = 0, realEnd = 0;
};
