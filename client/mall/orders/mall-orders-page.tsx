export { MallOrders as default } from './mall-orders.tsx'
