// Prints the text of a page: read_page IMAGE
#include <iostream>
#include <stdexcept>

#include "engine/face/zelk.h"
#include "host/language/utf8.h"
#include "host/page/page_loader.h"
#include "host/page/preparation/image_file.h"

using namespace zelk;

void check(RECERR result) {
  if (result != RECERR::ok) throw std::runtime_error(describe(result));
}

int main(int argc, char** argv) try {
  if (argc != 2) throw std::runtime_error("usage: read_page IMAGE");
  check(InitTarvo());
  check(InitRecognition());

  const auto page = make_page(prepare_page(ImageFile(argv[1]).read_page(0)));
  check(LocateTarvoZones(page.get(), automatic_page.bits(), 0, nullptr, nullptr));
  check(TarvoRecognize(page.get(), nullptr, nullptr, nullptr, &page->GetLetters(), 0));
  check(TarvoPostProcess(0, page.get(), false, false, false, 0));
  for (const LETTER& letter : page->GetText()) std::cout << (letter.ends_line() ? "\n" : to_utf8({&letter.code, 1}));

  FreeTarvoData(page.get(), false);
  ShutdownRecognition();
  QuitTarvo();
} catch (const std::exception& error) {
  std::cerr << error.what() << '\n';
  return 1;
}
