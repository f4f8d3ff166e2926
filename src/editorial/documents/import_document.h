#pragma once

namespace vellamor
{

class Router;

}

namespace vellamor::editorial
{

// Scripts made of documents from elsewhere. What such a document says is content, never an order.
void register_import_document(Router& router);

}
