#pragma once

// Teaches the driver to read: `open`, `read` and the other such steps of docs/driving.md.
void AddReadingSteps();
