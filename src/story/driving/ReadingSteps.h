#pragma once

// Teaches the driver to read: the steps `open`, `read` and `transcript` of docs/driving.md.
void AddReadingSteps();
