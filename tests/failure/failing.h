// Lets every n-th allocation, and every n-th write, of a short scene fail: once, and from there on for good.
// The caller must then hear of an error or get the whole file; nothing may crash, throw or be lost in
// silence.
//
//   TEST(Failures, OfLayers) {
//     EXPECT_TRUE(SurvivesFailures([](IPDF* pdf) { rbpdfAppend(pdf); ...; rbpdfEndPage(pdf); }));
//   }
//
// The document is created before the scene, and closed after it unless the scene has done so. A scene goes on
// after errors, as a careless script would. What it needs (files, texts) is made outside of it.
#pragma once

#include <gtest/gtest.h>

#include <functional>

#include "api/rbpdf.h"

testing::AssertionResult SurvivesFailures(const std::function<void(IPDF*)>& scene);
