// What the platform learns from the module, see LandHooks.
#pragma once

void answerLandLibrary();
void stopAnsweringLandLibrary();
