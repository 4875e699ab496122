/*
 * Runs on the thread that the store asks: an order with a `reply` is parsed as a list of products,
 * any other as the page of one product.
 */
import { answerOrders } from '../../machine/ready-thread.ts';
import { parseDetail, parseProducts, type SunflyDetail, type SunflyProduct } from './sunfly-product.ts';

export type StoreOrder =
  | { readonly origin: string; readonly reply: string; readonly sku: string | null }
  | { readonly origin: string; readonly page: string; readonly product: SunflyProduct };

export type StoreAnswer = readonly SunflyProduct[] | SunflyDetail | null;

answerOrders(
  (order: StoreOrder): StoreAnswer =>
    'reply' in order
      ? parseProducts(order.origin, JSON.parse(order.reply), order.sku)
      : parseDetail(order.origin, order.page, order.product),
);
