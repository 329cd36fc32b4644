// The outside proof of every PDF that a test writes: qpdf checks its structure, Ghostscript in its strict
// mode the operators of its pages.
#pragma once

#include <string>

#include "gtest/gtest.h"

// A file name of this test's own, in a folder that is removed at the end.
std::string TestFile(const std::string& name);

// Success, or what the tools had to say.
testing::AssertionResult IsValidPdf(const std::string& path);

// Runs a shell command and returns what it prints (both streams).
std::string OutputOf(const std::string& command);

// The text of the pages, as pdftotext reads it.
std::string TextOf(const std::string& path);
// The uncompressed content stream of a page, counted from 1.
std::string ContentOf(const std::string& path, int page = 1);

std::string ReadFile(const std::string& path);
